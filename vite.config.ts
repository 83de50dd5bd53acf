/** Builds the page, or with `--mode programs` the host, the home node and the bot library. */
import { readFileSync } from 'node:fs'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

const { version } = JSON.parse(readFileSync(new URL('./package.json', import.meta.url), 'utf8')) as { version: string }

export default defineConfig(({ mode }) =>
  mode === 'programs'
    ? {
        define: { VERSION: JSON.stringify(version) },
        ssr: { noExternal: ['@scure/bip39', '@scure/base', '@noble/hashes', 'ws'], external: ['better-sqlite3'] },
        build: {
          ssr: true,
          outDir: 'dist',
          emptyOutDir: false,
          target: 'node20',
          minify: false,
          rolldownOptions: {
            input: {
              'host/main': 'host/main.ts',
              'host/keychain': 'host/keychain_process.ts',
              'host/global_keys': 'host/global_keys_process.ts',
              'node/main': 'core/node/main.ts',
              'node/relay': 'core/relay/main.ts',
              'bot_library/index': 'bot_library/index.ts',
            },
            output: { entryFileNames: '[name].js', chunkFileNames: 'shared/[name].js' },
          },
        },
      }
    : {
        base: './',
        plugins: [react()],
        build: {
          outDir: 'dist/page',
          // tells the host which files the first screen needs
          manifest: 'manifest.json',
          target: 'chrome120',
          assetsInlineLimit: 0,
          chunkSizeWarningLimit: 2000,
          // puts all that the start needs into one file, which a browser loads faster than dozens of small ones
          rolldownOptions: { output: { codeSplitting: { groups: [{ name: 'start', tags: ['$initial'] }] } } },
        },
      },
)
