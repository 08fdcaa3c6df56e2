import { coinsToCopper } from '../../base/money/coins.ts'
import { byAbility } from '../../records/characters/abilities.ts'
import { type SheetReading, sheetTextFields } from '../../records/characters/imported-sheet.ts'

/** Fills what one reading of a sheet lacks from another reading of the same sheet. */
export function combineSheetReadings(
  first: SheetReading | undefined,
  second: SheetReading | undefined,
): SheetReading | undefined {
  // A lone reading is returned as it is, and two missing ones give undefined.
  if (!first || !second) return first ?? second
  // Coins come from one reading as a whole: if the first has 3 gp and the second 3 gp and 20 sp,
  // the result is 3 gp.
  const purse = coinsToCopper(first.coins) > 0 ? first : second
  const uncounted = [...new Set([first, purse].flatMap((reading) => reading.uncounted ?? []))]
  // `||` and not `??`, because a blank text is an empty string and must give way to the second
  // reading.
  const texts = Object.fromEntries(sheetTextFields.map((field) => [field, first[field] || second[field]]))
  return {
    ...first,
    ...texts,
    abilities: byAbility((key) => ({
      score: first.abilities[key].score || second.abilities[key].score,
      modifier: first.abilities[key].modifier || second.abilities[key].modifier,
    })),
    saves: byAbility((key) => first.saves[key] || second.saves[key]),
    skills: first.skills.length > 0 ? first.skills : second.skills,
    coins: purse.coins,
    ...(uncounted.length > 0 && { uncounted }),
  }
}
