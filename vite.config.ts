import { fileURLToPath } from 'node:url'
import tailwind from '@tailwindcss/vite'
import { tanstackRouter } from '@tanstack/router-plugin/vite'
import react from '@vitejs/plugin-react'
import icons from 'unplugin-icons/vite'
import { defineConfig } from 'vite'
import { apiInDev } from './tools/api-in-dev.ts'
import { commodityFiles } from './tools/commodity-files.ts'
import { emblems } from './tools/emblem-files.ts'
import { fewFiles } from './tools/few-files.ts'
import { landingPage } from './tools/landing-page.ts'
import { licenses } from './tools/license-files.ts'
import { offlineFiles } from './tools/offline-files.ts'
import { ocrFiles } from './tools/ocr-files.ts'
import { propertyFiles } from './tools/property-files.ts'
import { siteSettings } from './tools/site-settings.ts'

/** The oldest browsers that we serve, for scripts and styles. `src/tsconfig.json` has what is built into them. */
const target = ['safari17.2', 'chrome120', 'firefox121']

export default defineConfig({
  plugins: [
    tanstackRouter(),
    react(),
    // The build makes styles small, for the browsers above; by itself this would write for others.
    tailwind({ optimize: false }),
    icons({ compiler: 'jsx', jsx: 'react' }),
    emblems(),
    commodityFiles(),
    propertyFiles(),
    ocrFiles(),
    fewFiles(),
    landingPage(),
    licenses(),
    siteSettings(),
    offlineFiles(),
    apiInDev(),
  ],
  server: { host: '127.0.0.1', port: 5301 },
  build: {
    outDir: 'dist/client',
    manifest: true,
    target,
    chunkSizeWarningLimit: 600,
    modulePreload: { polyfill: false },
    // On a small machine, whoever starts the server would read how long each part of the build took.
    rolldownOptions: { checks: { bundlerTimings: false } },
  },
  worker: {
    format: 'es',
    rolldownOptions: {
      // What the page loads only when it is needed, a worker may need from its beginning.
      checks: { ineffectiveDynamicImport: false, bundlerTimings: false },
    },
  },
  // Its compiled part lies beside it, where the development server's bundles wouldn't find it.
  optimizeDeps: { exclude: ['@jsquash/webp'] },
  root: fileURLToPath(new URL('.', import.meta.url)),
})
