/** Pictures of the application that have a second, narrower one for phones. */
const withPhoneVariant = new Set(
  'loot party trade barter ships ledger character market maps encounter properties downtime room journal'.split(' '),
)

export function productShotSize(name: string): { width: number; height: number } {
  if (name === 'phone-home') return { width: 780, height: 1688 }
  return name.endsWith('-phone') ? { width: 780, height: 1120 } : { width: 1280, height: 800 }
}

/** The picture to show below 700 pixels of width. */
export function productShotPhoneVariant(name: string): string | undefined {
  return withPhoneVariant.has(name) ? `${name}-phone` : undefined
}
