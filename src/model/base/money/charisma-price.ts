/** One percent off for each point of Charisma above 10, up to 20. */
export function charismaDiscountPercent(charisma: number): number {
  return Math.min(20, Math.max(0, (Math.floor(charisma) || 0) - 10))
}

/** What a buyer with this Charisma pays. Rounded up: a 1 cp item must not become free. */
export function charismaPrice(copper: number, charisma: number | null): number {
  return charisma === null ? copper : Math.ceil((copper * (100 - charismaDiscountPercent(charisma))) / 100)
}
