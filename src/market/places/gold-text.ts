/** An amount as its field shows it, in gold pieces; empty for none. */
export function copperToGpText(copper: number | undefined): string {
  return copper === undefined ? '' : String(copper / 100)
}

const mostGold = 10_000_000_000

/** The copper of an amount that was typed in gold pieces: "2.5" is 250. */
export function parseGpToCopper(text: string): number | 'blank' | 'invalid' {
  const typed = text.trim()
  if (!typed) return 'blank'
  const gold = /^(?:\d+(?:\.\d{0,2})?|\.\d{1,2})$/.test(typed) ? Number(typed) : Number.NaN
  return gold <= mostGold ? Math.round(gold * 100) : 'invalid'
}
