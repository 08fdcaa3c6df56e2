/** What parts a text, with what stands between two parts: lines, or the items of "Prone, frightened". */
const forms = {
  lines: { parts: /(\n*)([^\n]+)/g, gap: '\n' },
  items: { parts: /([\s,;]*)([^,;]+)/g, gap: ', ' },
}

/**
 * What two people made of one text at once: what either added stands in it, and what either took out doesn't. Where both
 * wrote something else in the same place, both stand there.
 */
export function mergeTexts(before: string, mine: string, theirs: string, form: keyof typeof forms): string {
  const { parts, gap: usual } = forms[form]
  const written = new Map<string, { gap: string; part: string }>()
  const keysOf = (text: string) => {
    const keys = new Set<string>()
    for (const [, gap = '', part = ''] of text.matchAll(parts)) {
      // The second "Torch" is another one.
      let key = part
      while (keys.has(key)) key += '\n'
      keys.add(key)
      if (!written.get(key)?.gap) written.set(key, { gap, part })
    }
    return keys
  }
  const [was, own, other] = [keysOf(before), keysOf(mine), keysOf(theirs)]
  const merged = [...other].filter((key) => own.has(key) || !was.has(key))
  let place = -1
  for (const key of own) {
    const at = merged.indexOf(key)
    if (at >= 0) place = at
    else if (!was.has(key)) merged.splice((place = place < 0 ? merged.length : place + 1), 0, key)
  }
  return merged
    .map((key, index) => {
      const { gap = '', part = '' } = written.get(key) ?? {}
      return index === 0 ? part : (gap || usual) + part
    })
    .join('')
}
