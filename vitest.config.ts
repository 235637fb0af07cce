import { defineConfig, mergeConfig } from 'vitest/config'
import viteConfig from './vite.config.ts'

export default mergeConfig(
  viteConfig,
  defineConfig({
    test: {
      maxWorkers: process.env.CI ? undefined : 3,
      testTimeout: 60_000,
      hookTimeout: 60_000,
      restoreMocks: true,
      unstubGlobals: true,
      isolate: false,
      setupFiles: ['scripts/freshModules.ts'],
      // Components go before a test's own hooks empty the page.
      sequence: { setupFiles: 'list', hooks: 'list' },
      projects: [
        {
          extends: true,
          test: {
            name: 'client',
            environment: 'happy-dom',
            include: ['src/**/*.test.ts', 'packages/ostrel/src/kit/**/*.test.ts'],
            setupFiles: ['src/testSetup.ts'],
            // The kit is hundreds of files; bundled once, each test file starts in a moment. Its form's context stands in a
            // chunk with others, because our tables of lines share state with it: alone, it would be there twice.
            deps: {
              optimizer: {
                client: {
                  enabled: true,
                  include: [
                    'antdv-next',
                    '@v-c/picker',
                    'antdv-next/dist/form/context',
                    'antdv-next/dist/form/utils/validateUtil',
                    'echarts',
                  ],
                  rolldownOptions: {
                    output: {
                      codeSplitting: {
                        groups: [{ name: 'form', test: /antdv-next[\\/]dist[\\/]form[\\/](context|hooks)/ }],
                      },
                    },
                  },
                },
              },
            },
            server: { deps: { inline: ['antdv-next', /@v-c\//] } },
          },
        },
        {
          extends: true,
          test: {
            name: 'node',
            environment: 'node',
            include: [
              'packages/ostrel/src/engine/**/*.test.ts',
              'packages/ostrel/src/*.test.ts',
              'demo-server/**/*.test.ts',
              'scripts/**/*.test.ts',
            ],
          },
        },
      ],
    },
  }),
)
