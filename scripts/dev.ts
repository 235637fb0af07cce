import { createServer } from 'vite'

const API_PORT = 4174

process.env.PORT ??= String(API_PORT)
await import('../demo-server/main.ts')

const target = `http://localhost:${process.env.PORT}`
const vite = await createServer({
  server: {
    port: 4173,
    proxy: { '/api': target, '/im': { target, ws: true } },
  },
})
await vite.listen()
vite.printUrls()
