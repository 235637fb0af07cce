/*
 * Configures the dev server and the build, and serves as the base of the test configuration, so
 * plugins and aliases changed here change the tests too. The project's own steps are plugins from
 * scripts, beside Vue's.
 */
import vue from '@vitejs/plugin-vue'
import { resolve } from 'node:path'
import Components from 'unplugin-vue-components/vite'
import { defineConfig } from 'vite'
import { buildMark } from './scripts/buildMark.ts'
import { chunks } from './scripts/chunks.ts'
import { componentResolver } from './scripts/components.ts'
import { kitImports } from './scripts/kitImports.ts'
import { kitStyles } from './scripts/kitStyles.ts'
import { manuals } from './scripts/manuals.ts'
import { pageFiles } from './scripts/pageFiles.ts'
import { checkPatches } from './scripts/patches.ts'
import { staticFiles } from './scripts/staticFiles.ts'
import { texts } from './scripts/texts.ts'

// Runs whenever the configuration is loaded, for tests as well; an error thrown here stops the
// command before anything is built.
checkPatches()

/**
 * The order of the aliases matters: the first match wins, and 'ostrel' also matches 'ostrel/kit'
 * as a prefix. Placed first, it would turn that import into a path below engine/index.ts.
 */
export default defineConfig({
  plugins: [
    vue(),
    kitStyles(),
    manuals(),
    staticFiles(),
    Components({ dts: false, dirs: [], resolvers: [{ type: 'component', resolve: componentResolver() }] }),
    kitImports(),
    texts(),
    pageFiles(),
    buildMark(),
  ],
  resolve: {
    alias: {
      '@': resolve(import.meta.dirname, 'src'),
      'ostrel/kit': resolve(import.meta.dirname, 'packages/ostrel/src/kit/index.ts'),
      'ostrel/notice': resolve(import.meta.dirname, 'packages/ostrel/src/kit/notice.ts'),
      ostrel: resolve(import.meta.dirname, 'packages/ostrel/src/engine/index.ts'),
    },
  },
  // Components come without an import that the dev server could follow; a library found later would reload the page.
  optimizeDeps: {
    entries: [
      'index.html',
      '{src,packages/ostrel/src/kit}/**/*.vue',
      'src/components/**/[A-Z]*.ts',
      '!**/*.test.ts',
    ],
  },
  build: {
    target: ['chrome109', 'safari16'],
    reportCompressedSize: false,
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      preserveEntrySignatures: false,
      checks: { bundlerTimings: false },
      output: { codeSplitting: { groups: chunks() } },
    },
  },
})
