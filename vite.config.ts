import vue from '@vitejs/plugin-vue'
import { resolve } from 'node:path'
import Components from 'unplugin-vue-components/vite'
import { defineConfig } from 'vite'
import { chunks } from './scripts/chunks.ts'
import { componentResolver } from './scripts/components.ts'
import { kitAccess } from './scripts/kitAccess.ts'
import { kitIcons } from './scripts/kitIcons.ts'
import { kitImports } from './scripts/kitImports.ts'
import { kitSelection } from './scripts/kitSelection.ts'
import { kitStyles } from './scripts/kitStyles.ts'
import { kitTokens } from './scripts/kitTokens.ts'
import { manuals } from './scripts/manuals.ts'
import { pageFiles } from './scripts/pageFiles.ts'
import { staticFiles } from './scripts/staticFiles.ts'
import { texts } from './scripts/texts.ts'

export default defineConfig({
  plugins: [
    vue(),
    kitIcons(),
    kitAccess(),
    kitSelection(),
    kitStyles(),
    kitTokens(),
    manuals(),
    staticFiles(),
    Components({ dts: false, dirs: [], resolvers: [{ type: 'component', resolve: componentResolver() }] }),
    kitImports(),
    texts(),
    pageFiles(),
  ],
  resolve: {
    alias: {
      '@': resolve(import.meta.dirname, 'src'),
      'ostrel/kit': resolve(import.meta.dirname, 'packages/ostrel/src/kit/index.ts'),
      'ostrel/notice': resolve(import.meta.dirname, 'packages/ostrel/src/kit/notice.ts'),
      ostrel: resolve(import.meta.dirname, 'packages/ostrel/src/engine/index.ts'),
    },
  },
  build: {
    target: ['chrome109', 'safari16'],
    reportCompressedSize: false,
    chunkSizeWarningLimit: 2000,
    rolldownOptions: { preserveEntrySignatures: false, output: { codeSplitting: { groups: chunks() } } },
  },
})
