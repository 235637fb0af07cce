import vue from '@vitejs/plugin-vue'
import { resolve } from 'node:path'
import Components from 'unplugin-vue-components/vite'
import { defineConfig } from 'vite'
import { componentResolver } from './scripts/components.ts'
import { kitStyles } from './scripts/kitStyles.ts'
import { manuals } from './scripts/manuals.ts'
import { staticFiles } from './scripts/staticFiles.ts'

/**
 * Few chunks, so that nothing waits for waves of small files: what starts the client, the sign-in page, and the kit
 * with which every other page is made. Pages themselves and heavy libraries stay on their own.
 */
const chunks = [
  // The entry waits for the language's texts; a chunk shared with others would make them wait for themselves.
  { name: 'base', tags: ['$initial' as const], test: (id: string) => !/index\.html|src\/main\.ts/.test(id) },
  { name: 'login', test: /src\/views\/login\/(?!Im)/ },
  {
    name: 'kit',
    test: /node_modules\/(antdv-next|@v-c|@antdv-next\/cssinjs)\/|src\/(api|composables|stores|utils|components\/(common|form|layout|people|table))\//,
  },
  // A page with its private parts, which the menus' page map would otherwise cut into a file each.
  {
    name: (id: string) => /src\/views\/(.+)\/[^/]+$/.exec(id)?.[1]?.replaceAll('/', '-') ?? null,
    test: /src\/views\//,
  },
]

export default defineConfig({
  plugins: [
    vue(),
    kitStyles(),
    manuals(),
    staticFiles(),
    Components({ dts: false, dirs: [], resolvers: [{ type: 'component', resolve: componentResolver() }] }),
  ],
  resolve: {
    alias: {
      '@': resolve(import.meta.dirname, 'src'),
      'ostrel/kit': resolve(import.meta.dirname, 'packages/ostrel/src/kit/index.ts'),
      ostrel: resolve(import.meta.dirname, 'packages/ostrel/src/engine/index.ts'),
    },
  },
  build: {
    target: 'es2022',
    reportCompressedSize: false,
    chunkSizeWarningLimit: 2000,
    rolldownOptions: { output: { codeSplitting: { groups: chunks } } },
  },
})
