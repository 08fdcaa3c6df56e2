interface PartyCharacter {
  id: string
  /** Unknown without a sheet. */
  level?: number | null | undefined
  edition?: string | null | undefined
}

/** The party that an encounter is planned for, as the DM ticked it, with what the estimate can't know. */
export function xpPartySummary<T extends PartyCharacter>(
  characters: readonly T[],
  chosenIds: readonly string[],
  level: number,
) {
  const selected = characters.filter(({ id }) => chosenIds.includes(id))
  const levels = selected.map((character) => character.level ?? undefined)
  const isLevel = Number.isInteger(level) && level >= 1 && level <= 20
  return {
    selected,
    valid: isLevel && selected.length >= 1 && selected.length <= 20,
    partySize: selected.length,
    level,
    mixedLevels: new Set(levels.filter((known) => known !== undefined)).size > 1,
    unknownLevels: levels.includes(undefined),
    non2014: selected.some(({ edition }) => edition && edition !== '2014'),
  }
}
