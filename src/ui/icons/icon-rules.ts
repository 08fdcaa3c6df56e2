/** Phrases of names, each with the emblem it stands for and how much it says. */
export interface IconRules {
  phrases: ReadonlyMap<string, { icon: string; weight: number }>
  /** The words of the longest phrase: nobody need look for more at once. */
  mostWords: number
}

/** Lines of an emblem and its phrases, as rules: the longest phrase says the most, and of equal ones the first. */
export function iconRules(text: string): IconRules {
  const rules = text
    .trim()
    .split('\n')
    .flatMap((line) => {
      const [icon = '', phrases = ''] = line.split(':')
      return phrases.split(',').map((phrase) => ({ phrase: phrase.trim(), icon: `${icon.trim()}.svg` }))
    })
    .toSorted((a, b) => b.phrase.length - a.phrase.length)
  return {
    phrases: new Map(rules.toReversed().map(({ phrase, icon }, weight) => [phrase, { icon, weight }])),
    mostWords: Math.max(...rules.map(({ phrase }) => phrase.split(' ').length)),
  }
}

/** "Potion of Healing (2024)" becomes "potion of healing". */
export function normalizeIconName(text: string): string {
  return text
    .toLowerCase()
    .replace(/\s*\((?:2014|2024)\)\s*$/, '')
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()
}
