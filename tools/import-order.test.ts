/*
 * Runs `importFault` and `importSpecifier` over tables of path pairs. The paths are plain text
 * that no file has to match, so each row pins one branch of the rules.
 */
import { expect, test } from 'vitest'
import { importFault, importSpecifier } from './import-order.ts'

// Only whether there is a fault counts here, not its wording. `src/unheard-of` fails because it is
// missing from the list; the last row passes because its importer is a test.
test.each([
  ['src/storage/db/open.ts', 'src/model/base/text.ts', true],
  ['src/model/base/text.ts', 'src/storage/db/open.ts', false],
  ['src/model/rules/prices/list-price.ts', 'src/model/records/realm.ts', true],
  ['src/model/records/realm.ts', 'src/model/rules/prices/list-price.ts', false],
  ['src/party/funds.tsx', 'src/ui/button.tsx', true],
  ['src/party/funds.tsx', 'src/desk/home.tsx', false],
  ['src/ui/button.tsx', 'src/unheard-of/thing.ts', false],
  ['server/app.ts', 'src/contract/pages.ts', true],
  ['server/app.ts', 'src/ledger/use-ledger.ts', false],
  ['src/app/router.tsx', 'server/app.ts', false],
  ['src/model/base/text.test.ts', 'src/model/engine/apply-command.ts', true],
])('%s may import %s: %s', (from, to, allowed) => {
  expect(importFault(from, to) === undefined).toBe(allowed)
})

// Different top folders give `#`, the same one a relative path.
test.each([
  ['src/app/main.tsx', 'src/desk/home-page.tsx', '#desk/home-page.tsx'],
  ['server/app.ts', 'src/contract/pages.ts', '#contract/pages.ts'],
  ['src/desk/home/news.tsx', 'src/desk/home-page.tsx', '../home-page.tsx'],
  ['src/desk/home-page.tsx', 'src/desk/home/news.tsx', './home/news.tsx'],
])('%s names %s as %s', (from, to, specifier) => {
  expect(importSpecifier(from, to)).toBe(specifier)
})
