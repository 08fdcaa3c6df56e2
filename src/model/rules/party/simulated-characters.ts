import { emptyCoins } from '../../base/money/coins.ts'
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { sheetWithoutPossessions } from '../characters/character-sheet-view.ts'
import type { TestSetup } from './test-setup.ts'

/** Characters to try things with. Made again they are the same ones, so whoever plays one goes on with it. */
export function simulatedCharacters({ characters, gold, hp }: TestSetup): Purse[] {
  return Array.from({ length: characters }, (_, index) => {
    const name = `Test character ${index + 1}`
    return {
      // Campaigns keep their characters in the order of ids.
      id: `test-character-${String(index + 1).padStart(2, '0')}`,
      name,
      kind: 'character',
      control: 'player',
      coins: { ...emptyCoins(), gp: gold },
      sheet: sheetWithoutPossessions({ ...blankCharacterSheet(), name, hp, maxHp: hp }),
      sheetRevision: 0,
    }
  })
}
