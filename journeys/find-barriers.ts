import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import type * as Axe from 'axe-core'
import type { Page } from 'playwright-core'

/** What on a page would keep somebody from using it: the rule, the element, and what is wrong with it. */
export async function findBarriers(page: Page): Promise<string[][]> {
  // As the browser's own tools would: the page itself runs no scripts but the application's.
  if (!(await page.evaluate(() => 'axe' in globalThis)))
    await page.evaluate(await readFile(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8'))
  return page.evaluate(async () => {
    const { axe } = globalThis as unknown as { axe: typeof Axe }
    const { violations } = await axe.run({ resultTypes: ['violations'], selectors: false, preload: false })
    return violations.flatMap(({ id, nodes }) =>
      nodes.map(({ html, failureSummary = '' }) => [id, html.slice(0, 200), failureSummary]),
    )
  })
}
