export type PartySection = 'characters' | 'funds'

interface PartyAddress {
  section?: string | undefined
  action?: string | undefined
  hash: string
}

/** The section that an address asks for; undefined leaves the user's own choice. */
export function sectionOfAddress({ section, action, hash }: PartyAddress): PartySection | undefined {
  if (section === 'funds' || action || /^(?:purse|holding)-/.test(hash)) return 'funds'
  return section === 'characters' ? 'characters' : undefined
}
