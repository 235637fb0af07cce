import { defineConfig, mergeConfig } from 'vitest/config'
import viteConfig from './vite.config.ts'

export default mergeConfig(
  viteConfig,
  defineConfig({
    test: {
      restoreMocks: true,
      unstubGlobals: true,
      projects: [
        {
          extends: true,
          test: {
            name: 'client',
            environment: 'happy-dom',
            include: ['src/**/*.test.ts', 'packages/ostrel/src/kit/**/*.test.ts'],
            setupFiles: ['src/testSetup.ts'],
            // The kit is hundreds of files; bundled once, each test file starts in a moment.
            deps: { optimizer: { client: { enabled: true, include: ['antdv-next', '@v-c/picker', 'echarts'] } } },
            server: { deps: { inline: ['antdv-next', /@v-c\//] } },
          },
        },
        {
          extends: true,
          test: {
            name: 'node',
            environment: 'node',
            include: ['packages/ostrel/src/engine/**/*.test.ts', 'packages/ostrel/src/*.test.ts', 'demo-server/**/*.test.ts', 'scripts/**/*.test.ts'],
          },
        },
      ],
    },
  }),
)
