import vue from '@vitejs/plugin-vue'
import { resolve } from 'node:path'
import Components from 'unplugin-vue-components/vite'
import { defineConfig } from 'vite'
import { componentResolver } from './scripts/components.ts'
import { kitStyles } from './scripts/kitStyles.ts'
import { website } from './scripts/website.ts'

export default defineConfig({
  plugins: [
    vue(),
    kitStyles(),
    website(),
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
  },
})
