import react from '@vitejs/plugin-react'
import icons from 'unplugin-icons/vite'
import { defineConfig } from 'vitest/config'
import { LongestFirst } from './tools/longest-first.ts'
import { siteSettings } from './tools/site-settings.ts'

const plugins = () => [react(), icons({ compiler: 'jsx', jsx: 'react' })]

/** A website whose owner has set everything. */
const site = siteSettings({
  VITE_SUPPORT_ADDRESS: 'help@coinreckoner.example',
  VITE_SOURCE_REPOSITORY: 'https://github.com/coinreckoner/coinreckoner',
  VITE_EARLIER_ANDROID_RELEASE: 'https://drive.google.com/file/d/earlier',
  VITE_SOCIAL_PAGE: 'https://www.instagram.com/coinreckoner',
  VITE_ANDROID_RELEASE: `1.19.0 27 2026-11-10 ${'5f'.repeat(32)}`,
})

export default defineConfig({
  plugins: [site],
  test: {
    // One process for all files keeps thousands of small tests quick; a test cleans up what it changes.
    isolate: false,
    unstubGlobals: true,
    pool: 'threads',
    sequence: { sequencer: LongestFirst },
    // Only what hangs fails for its time: a busy machine is no fault. Long tests take a minute on one that has nothing
    // else to do, and many times that beside others; what they wait for has a shorter limit of its own.
    testTimeout: 1_200_000,
    hookTimeout: 1_200_000,
    teardownTimeout: 60_000,
    expect: { poll: { timeout: 120_000 } },
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          environment: 'node',
          include: ['{src,server,tools,scripts}/**/*.test.ts'],
          setupFiles: ['tools/set-up-unit-tests.ts'],
          // Node.js runs the campaign's code as it is, as the server does: it loads faster than what Vite makes of it,
          // and once for all windows of a test. A module there can't be mocked.
          server: { deps: { external: [/\/src\/(?:model|contract)\/(?!.*\.test\.).*\.ts$/] } },
        },
      },
      {
        extends: true,
        plugins: plugins(),
        test: {
          name: 'screens',
          include: ['src/**/*.test.tsx'],
          // Opens a window for each file.
          environment: 'node',
          setupFiles: ['tools/set-up-screen-tests.ts'],
          // Packages that remember a window, or what was shown in it, are loaded anew with each.
          server: { deps: { inline: [/\/@testing-library\/user-event\//, /\/sonner\//] } },
        },
      },
      {
        extends: true,
        test: {
          name: 'journeys',
          include: ['journeys/**/*.journey.ts'],
          globalSetup: ['journeys/setup.ts'],
        },
      },
    ],
  },
})
