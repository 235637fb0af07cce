import vue from '@vitejs/plugin-vue'
import { readdirSync } from 'node:fs'
import { resolve } from 'node:path'
import Components from 'unplugin-vue-components/vite'
import { defineConfig } from 'vite'
import { chunks } from './scripts/chunks.ts'
import { componentResolver } from './scripts/components.ts'
import { kitIcons } from './scripts/kitIcons.ts'
import { kitStyles } from './scripts/kitStyles.ts'
import { manuals } from './scripts/manuals.ts'
import { staticFiles } from './scripts/staticFiles.ts'

/** The frame and every page: what they import is shared between pages. */
const pages = [
  'src/components/layout/BasicLayout.vue',
  ...readdirSync(resolve(import.meta.dirname, 'src/views'), { recursive: true, encoding: 'utf8' })
    .filter((file) => /(^|\/)index\.vue$/.test(file))
    .map((file) => `src/views/${file}`),
].map((file) => resolve(import.meta.dirname, file))

export default defineConfig({
  plugins: [
    vue(),
    kitIcons(),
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
    rolldownOptions: { output: { codeSplitting: { groups: chunks(pages) } } },
  },
})
