/*
 * Lays an imported sheet out in three blocks: the ability scores with their modifiers, a list of
 * short facts and a list of longer texts. It keeps no state. Bonuses go through `modifierText` for
 * their sign, and a missing bonus or an empty purse becomes an empty string.
 */
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCoins } from '#model/base/money/money-text.ts'
import { abilityKeys } from '#model/records/characters/abilities.ts'
import type { SheetReading } from '#model/records/characters/imported-sheet.ts'
import { AbilityMarks } from './ability-marks.tsx'
import { modifierText } from './modifier-text.ts'
import { type Line, Lines } from './sheet-texts.tsx'

/** What a sheet that came from a file says, as one reads it on paper. */
export function ImportedSheetReadout({ sheet }: { sheet: SheetReading }) {
  // An empty text stops here: `modifierText('', '')` would take the missing score for 0, as
  // `Number('')` is 0, and show a modifier nobody wrote.
  const bonus = (text: string) => text && modifierText(text, '')
  const facts: Line[] = [
    ['Background', sheet.background],
    ['Alignment', sheet.alignment],
    ['Experience', sheet.experience],
    ['Armor class', sheet.armorClass],
    ['Initiative', bonus(sheet.initiative)],
    ['Speed', sheet.speed],
    ['Hit points', sheet.hitPoints],
    ['Hit dice', sheet.hitDice],
    ['Proficiency', bonus(sheet.proficiency)],
    ['Passive Perception', sheet.passivePerception],
  ]
  // Abilities without a save drop out, so no bare name stands in the line; a `dex` of "5" alone
  // gives "DEX +5".
  const saves = abilityKeys
    .filter((ability) => sheet.saves[ability])
    .map((ability) => `${ability.toUpperCase()} ${bonus(sheet.saves[ability])}`)
  const texts: Line[] = [
    ['Saves', saves.join(' · ')],
    ['Skills', sheet.skills.map(({ name, bonus: text }) => `${name} ${bonus(text)}`).join(', ')],
    ['Coins on the sheet', coinsToCopper(sheet.coins) > 0 ? formatCoins(sheet.coins) : ''],
    ['Traits', sheet.traits],
    ['Ideals', sheet.ideals],
    ['Bonds', sheet.bonds],
    ['Flaws', sheet.flaws],
    ['Features', sheet.features],
    ['Proficiencies', sheet.proficiencies],
    ['Attacks', sheet.attacks],
    ['Equipment', sheet.equipment],
    ['Spells', sheet.spells],
    ['Other', sheet.other],
  ]
  return (
    <>
      <AbilityMarks
        score={(ability) => sheet.abilities[ability].score}
        modifier={(ability) => {
          // A score alone is enough, as the modifier follows from it. With neither, an empty score
          // would count as 0.
          const { score, modifier } = sheet.abilities[ability]
          return modifier || score ? modifierText(modifier, score) : ''
        }}
      />
      <Lines className="import-facts" lines={facts} />
      <Lines className="import-texts" lines={texts} />
    </>
  )
}
