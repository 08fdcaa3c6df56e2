import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { build } from 'vite'
import { onTestFinished } from 'vitest'
import { blank, travel } from './travel.ts'

const base = '/built-module/'

/** Builds a part of the application as the whole is, for a page that finds it below `base`. */
async function buildPart(path: string, page: Page): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'coinreckoner-module-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const rolldownOptions = {
    input: { module: path },
    preserveEntrySignatures: 'strict',
    output: { entryFileNames: '[name].js' },
  } as const
  await build({
    base,
    publicDir: false,
    logLevel: 'error',
    build: { outDir: folder, emptyOutDir: true, manifest: false, rolldownOptions },
  })
  await page.context().route(`**${base}**`, (route) => {
    return route.fulfill({ path: join(folder, new URL(route.request().url()).pathname.slice(base.length)) })
  })
  return folder
}

/** A page with one module of the application: for what only a browser can do. */
export async function openModule<Module>(path: string) {
  const { page } = await travel(blank)
  await writeFile(join(await buildPart(path, page), 'empty.html'), '<!doctype html>')
  await page.goto(`${base}empty.html`)
  // As text: the test's own build would take the import for one of its own.
  return { page, module: await page.evaluateHandle<Module>(`import('${base}module.js')`) }
}

/** A page that is no part of the product. */
export async function openPage(path: string): Promise<Page> {
  const { page } = await travel(blank)
  await buildPart(path, page)
  await page.goto(`${base}${path}`)
  return page
}
