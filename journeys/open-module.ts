import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'vite'
import { onTestFinished } from 'vitest'
import { blank, travel } from './travel.ts'

const base = '/built-module/'

/** A page with one module of the application, built as the whole is: for what only a browser can do. */
export async function openModule<Module>(path: string) {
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
  await writeFile(join(folder, 'empty.html'), '<!doctype html>')
  const { page } = await travel(blank)
  await page.context().route(`**${base}**`, (route) => {
    return route.fulfill({ path: join(folder, new URL(route.request().url()).pathname.slice(base.length)) })
  })
  await page.goto(`${base}empty.html`)
  // As text: the test's own build would take the import for one of its own.
  return { page, module: await page.evaluateHandle<Module>(`import('${base}module.js')`) }
}
