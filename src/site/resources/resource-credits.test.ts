/*
 * Holds the list of credits against package.json and the collected licenses, and looks for entries
 * or links that stand there twice.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { licenseFiles } from '../../../tools/license-files.ts'
import { resourceCredits } from './resource-credits.ts'

const { dependencies } = JSON.parse(readFileSync('package.json', 'utf8')) as { dependencies: Record<string, string> }

test('whatever package the application or its server runs has its credit, and its license goes with it', () => {
  const credited = new Set(resourceCredits.flatMap(({ packages = [] }) => packages))
  // Only its drawings are taken, while building.
  const icons = '@iconify-json/game-icons'
  // Equal in both directions: a credit for a package that is no longer a dependency fails too.
  expect([...credited].toSorted()).toEqual([...Object.keys(dependencies), icons].toSorted())

  const licenses = licenseFiles().get('libraries.txt') ?? ''
  const needed = [...Object.keys(dependencies), 'three', 'scheduler']
  // The space ends the name, so “react-dom ” does not count as “react”.
  expect(needed.filter((name) => !licenses.includes(`${name} `))).toEqual([])
})

test('entries and their links are told apart', () => {
  // Gives just the repeats: a, b, a leaves one a.
  const twice = (keys: string[]) => keys.filter((key, place) => keys.indexOf(key) !== place)
  expect(twice(resourceCredits.map(({ name }) => name))).toEqual([])
  for (const { links } of resourceCredits) expect(twice(links.map(({ url }) => url))).toEqual([])
})
