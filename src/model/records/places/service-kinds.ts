export const serviceProviderKinds = [
  'temple',
  'workshop',
  'inn',
  'trainer',
  'stable',
  'courier',
  'sage',
  'fence',
  'bank',
  'hire',
] as const

export type ServiceProviderKind = (typeof serviceProviderKinds)[number]

/** The kinds that the NPC editor of earlier versions knows: leaving out the others there doesn't remove them. */
export const legacyServiceKinds: readonly ServiceProviderKind[] = ['temple', 'workshop', 'inn']

/** Providers that lead to another screen (black-market sales, a loan, a hire) and take no orders. */
const linkProviderKinds: readonly ServiceProviderKind[] = ['fence', 'bank', 'hire']

export function isLinkProviderKind(kind: ServiceProviderKind): boolean {
  return linkProviderKinds.includes(kind)
}

/** The price list that a provider's offers started from. */
export const providerPresets = ['srd-5.2.1', 'srd-5.1', 'blank'] as const

export const settlementSizes = ['village', 'town', 'city'] as const

export const lessonCategories = ['martial', 'academic', 'profession'] as const
