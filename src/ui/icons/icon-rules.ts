/** A phrase in a name, and the emblem it stands for. */
export type IconRule = readonly [phrase: string, icon: string]

/** Lines of an emblem and its phrases, as rules: the longest phrase first, since it says the most. */
export function iconRules(text: string): IconRule[] {
  const rules = text
    .trim()
    .split('\n')
    .flatMap((line) => {
      const [icon = '', phrases = ''] = line.split(':')
      return phrases.split(',').map((phrase): IconRule => [phrase.trim(), `${icon.trim()}.svg`])
    })
  return rules.toSorted(([a], [b]) => b.length - a.length)
}
