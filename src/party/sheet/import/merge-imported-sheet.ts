import { sameCanonical } from '#model/base/canonical-json.ts'
import { coinNames } from '#model/base/money/coins.ts'
import { plainText } from '#model/base/search.ts'
import { abilityKeys, abilityModifier, skillAbilities, skillNames } from '#model/records/characters/abilities.ts'
import type { CharacterSheet, SheetEquipmentLine, TrainingEntry } from '#model/records/characters/character-sheet.ts'
import { isBlankSheet } from '#model/rules/characters/character-sheet-view.ts'
import { withEarned } from '#model/rules/characters/experience.ts'
import { entryWithBonus, trainedBonus } from '#model/rules/characters/trained-bonus.ts'
import { inOneLine, notesWith } from '#model/rules/sheet-import/notes-with.ts'
import { unreadSpell } from '#model/rules/sheet-import/sheet-lists.ts'

type SheetField = keyof CharacterSheet

/**
 * What an open sheet takes over from an imported one, as far as its user may change it. `supplied` names the fields, and
 * parts such as `scores.str`, that the file held; without it, the file held all of them.
 */
export function mergeImportedSheet(
  sheet: CharacterSheet,
  file: CharacterSheet,
  supplied: readonly string[] | undefined,
  mayChange: (field: SheetField) => boolean,
): Partial<CharacterSheet> {
  const imported = withEarned(file, sheet)
  const merged = { ...sheet }
  const take = <F extends SheetField>(field: F) => {
    if (!supplied || !isSameText(sheet[field], imported[field])) merged[field] = imported[field]
  }
  // Awards are counted here once a character is filled in and has any; until then, the file knows them.
  const isSupplied = (field: SheetField) =>
    field === 'xp' || field === 'milestoneLevel'
      ? !sheet[field] || isBlankSheet(sheet)
      : // A file without a picture takes none away.
        (field !== 'portrait' || imported.portrait !== '') && (!supplied || supplied.includes(field))
  const taken = (Object.keys(imported) as SheetField[]).filter(
    (field) => field !== 'version' && mayChange(field) && isSupplied(field),
  )
  taken.forEach(take)
  if (supplied) {
    mergeParts(merged, sheet, imported, (part) => supplied.includes(part) && mayChange(fieldOf(part)))
    mergeLists(merged, sheet)
    if (taken.includes('hp')) merged.hp = leftOf([sheet.hp, sheet.maxHp], [imported.hp, imported.maxHp])
  }

  // A player's own notes stay, and what is new in the file follows them.
  if (taken.includes('notes') && !inOneLine(imported.notes).includes(inOneLine(sheet.notes)))
    merged.notes = notesWith(sheet.notes, imported.notes)
  // The money of the application's own file is what was left after things were bought and used up elsewhere.
  const isCounted = !supplied && taken.includes('coins')
  if (taken.includes('equipment')) merged.equipment = withNewThings(sheet.equipment, imported.equipment, isCounted)
  // Where the user may not raise the maximum, a sheet with more than that couldn't be saved.
  merged.hp = Math.min(merged.hp, merged.maxHp)
  return Object.fromEntries(
    (Object.keys(merged) as SheetField[])
      .filter((field) => !sameCanonical(merged[field], sheet[field]))
      .map((field) => [field, merged[field]]),
  )
}

/**
 * What is carried, with whatever else a file has; where it `isCounted`, also as many of each. Otherwise it stays as it is: no
 * file knows its charges, what it truly is, or the deeds of land.
 */
function withNewThings(
  carried: readonly SheetEquipmentLine[],
  imported: readonly SheetEquipmentLine[],
  isCounted: boolean,
): SheetEquipmentLine[] {
  const known = new Map<SheetEquipmentLine, SheetEquipmentLine>()
  const isKnown = (item: SheetEquipmentLine, isSame: (line: SheetEquipmentLine) => boolean) => {
    const same = carried.find((line) => !known.has(line) && isSame(line))
    return same !== undefined && known.set(same, item).has(same)
  }
  const unknown = imported.filter(
    (item) => item.kind !== 'property' && !(item.id && isKnown(item, ({ id }) => id === item.id)),
  )
  const added = unknown.filter((item) => !isKnown(item, ({ name }) => plainText(name) === plainText(item.name)))
  const quantityOf = (line: SheetEquipmentLine) => (isCounted && known.get(line)?.quantity) || line.quantity
  const kept = carried.map((line) => ({ ...line, quantity: quantityOf(line) }))
  return [...kept, ...added.map(({ id: _, ...item }) => item)]
}

/** Whoever is hurt, or has used something up, still is after a file that tells of no loss. */
function leftOf([left, most]: readonly [number, number], [told, max]: readonly [number, number]): number {
  return left < most && told === max ? Math.min(left, max) : told
}

/**
 * The file has newer numbers, but knows neither what was written beside them here nor what was added since. What only an
 * earlier file brought goes with that one: a spell that is forgotten, or a name that was misread.
 */
function mergeLists(merged: CharacterSheet, sheet: CharacterSheet): void {
  // A warlock's slots rise with their owner: "Pact slots (level 3)" take the place of those before.
  const plainName = ({ name }: { name: string }) => plainText(name.replace(/ \(level \d\)$/, ''))
  const isNamed = (one: { name: string }, other: { name: string }) => plainName(one) === plainName(other)
  merged.attacks = withListed(sheet.attacks, merged.attacks, isNamed, (here, told) =>
    here.notes.startsWith(here.name) ? told : { ...here, ...told, notes: here.notes },
  )
  merged.spells = withListed(sheet.spells, merged.spells, isNamed, (here, told) => {
    if (!told) return here.description === unreadSpell && !here.formula ? undefined : here
    return { ...here, level: told.level, prepared: here.prepared || told.prepared }
  })
  merged.slots = withListed(
    sheet.slots,
    merged.slots,
    (one, other) => one.level === other.level,
    (here, told) => told && { ...told, used: told.used || Math.min(here.used, told.max) },
  )
  merged.resources = withListed(sheet.resources, merged.resources, isNamed, (here, told = here) => ({
    ...told,
    current: leftOf([here.current, here.max], [told.current, told.max]),
    recovery: here.recovery === 'manual' ? told.recovery : here.recovery,
  }))
}

/** What the sheet lists, each with what the file tells of it, and then what is new. Two of one name go by their order. */
function withListed<Entry>(
  here: readonly Entry[],
  file: readonly Entry[],
  isSame: (one: Entry, other: Entry) => boolean,
  both: (here: Entry, told?: Entry) => Entry | undefined,
): Entry[] {
  const added = [...file]
  const kept = here.flatMap((entry) => {
    const place = added.findIndex((told) => isSame(entry, told))
    return both(entry, ...(place < 0 ? [] : added.splice(place, 1))) ?? []
  })
  return [...kept, ...added]
}

/** What is carried in another number than a file has: it stays so. */
export function countedOtherwise(
  { equipment: carried }: CharacterSheet,
  { equipment: told }: CharacterSheet,
): string[] {
  const count = (lines: readonly SheetEquipmentLine[], sought: string) =>
    lines.reduce((sum, { name, quantity }) => sum + (plainText(name) === plainText(sought) ? quantity : 0), 0)
  return [...new Set(told.map(({ name }) => name))].flatMap((name) => {
    const [here, there] = [count(carried, name), count(told, name)]
    return here === 0 || here === there ? [] : `${name} × ${here} (not ${there})`
  })
}

const isSameText = (one: unknown, other: unknown) =>
  typeof one === 'string' && typeof other === 'string' && inOneLine(one) === inOneLine(other)

function fieldOf(part: string): SheetField {
  return part.split('.')[0] as SheetField
}

/** As the sheet has it; the file knows it where nobody has entered any. */
const trainingIn = (here: TrainingEntry | undefined, file: TrainingEntry) => (here?.rank || here?.extra ? here : file)

/** Takes single scores, coins and bonuses; a bonus is the same on the sheet as it was in the file, whatever it is made of. */
function mergeParts(
  merged: CharacterSheet,
  sheet: CharacterSheet,
  imported: CharacterSheet,
  takes: (part: string) => boolean,
): void {
  merged.scores = { ...merged.scores }
  merged.coins = { ...merged.coins }
  merged.saves = { ...merged.saves }
  merged.skills = { ...merged.skills }
  for (const ability of abilityKeys) if (takes(`scores.${ability}`)) merged.scores[ability] = imported.scores[ability]
  for (const coin of coinNames) if (takes(`coins.${coin}`)) merged.coins[coin] = imported.coins[coin]
  for (const ability of abilityKeys) {
    const bonus = trainedBonus(imported, imported.saves[ability], ability)
    const training = trainingIn(sheet.saves[ability], imported.saves[ability])
    if (takes(`saves.${ability}`)) merged.saves[ability] = entryWithBonus(merged, training, ability, bonus)
  }
  for (const skill of skillNames) {
    const [ability, entry] = [skillAbilities[skill], imported.skills[skill]]
    if (entry && takes(`skills.${skill}`))
      merged.skills[skill] = entryWithBonus(
        merged,
        trainingIn(sheet.skills[skill], entry),
        ability,
        trainedBonus(imported, entry, ability),
      )
  }
  if (takes('initiative'))
    merged.initiative = imported.initiative + abilityModifier(imported.scores.dex) - abilityModifier(merged.scores.dex)
}
