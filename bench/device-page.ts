/*
 * Bundles one script in memory and returns a function that opens windows with it. All windows
 * belong to one browser context and one origin, so they share their stored data.
 */
import { resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { build } from 'vite'
import { openBrowser } from './begun.ts'
import { defineClock } from './clock.ts'

/** A browser's device, whose windows hold only what one of the `pages/` puts into them, under that name. */
export async function openDevice(file: string, name: string) {
  const built = await build({
    configFile: false,
    logLevel: 'error',
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      write: false,
      lib: { entry: resolve(import.meta.dirname, 'pages', file), formats: ['es'] },
      rolldownOptions: { external: ['fake-indexeddb'] },
    },
  })
  // Vite gives one result or a list of them, and a watcher has no `output`.
  const [output] = [built].flat()
  if (!output || !('output' in output)) throw new Error('The page was not built.')
  const { code } = output.output[0]

  const browser = await openBrowser()
  const device = await browser.newContext()
  await device.addInitScript(defineClock)
  // Every request gets an empty page, so `localhost` needs no server yet is an origin with
  // storage.
  await device.route('**/*', (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }))
  const openWindow = async (): Promise<Page> => {
    const opened = await device.newPage()
    await opened.goto('http://localhost/')
    await opened.addScriptTag({ type: 'module', content: code })
    // A module runs later than its tag is added.
    await opened.waitForFunction((wanted) => wanted in window, name)
    return opened
  }
  return openWindow
}
