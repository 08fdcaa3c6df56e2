/**
 * What a key means as a shortcut, as a small letter: where a keyboard writes Arabic, Greek or Russian, its keys also have
 * the Latin letters, and those are on the help's list.
 */
export function latinKey({ key, code = '' }: { key: string; code?: string }): string {
  const [, letter = key] = (/^[^\0-\u024F]+$/.test(key) && /^Key(.)$/.exec(code)) || []
  return letter.toLowerCase()
}
