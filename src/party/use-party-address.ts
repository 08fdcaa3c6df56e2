import { useLocation } from '@tanstack/react-router'
import { useState } from 'react'
import { useChanged } from '#platform/use-changed.ts'
import { useChangeSearch } from '#shell/links/use-change-search.ts'
import { isPartyAction, type PartyActionId, type PartyActionStart } from './actions/party-actions.ts'

const sections = ['characters', 'funds', 'pool', 'fairness'] as const

export type PartySection = (typeof sections)[number]

export type StartedAction = PartyActionStart & { id: PartyActionId }

interface PartyAddress {
  section: string
  action: string
  /** Asks for the choice of players whose eyes to look through. */
  preview: string
  hash: string
}

/** What is open. An address that asks for a section or an action gets it; otherwise the user's choice stays. */
export function usePartyAddress() {
  const address = useLocation({
    select: ({ search, hash }) => {
      const { section = '', action = '', preview = '' } = search as Partial<PartyAddress>
      return JSON.stringify({ section, action, preview, hash })
    },
  })
  const asked = JSON.parse(address) as PartyAddress
  const [section, setSection] = useState<PartySection>('characters')
  const [action, setAction] = useState<StartedAction>()
  if (useChanged(address, '')) {
    setSection(sectionOfAddress(asked) ?? section)
    setAction(isPartyAction(asked.action) ? { id: asked.action } : undefined)
  }

  const changeSearch = useChangeSearch()
  // The address goes along, or a link to the section that it names would lead nowhere.
  const openSection = (id: PartySection) => {
    setSection(id)
    // A purse or an item that a link led to would ask for its own section again.
    changeSearch({ section: id }, '')
  }
  const closeAction = () => {
    setAction(undefined)
    // An action that stayed in the address could not be asked for again.
    if (asked.action) changeSearch({ section, action: undefined })
  }
  const closePreview = () => {
    if (asked.preview) changeSearch({ preview: undefined })
  }
  return { asked, section, setSection, openSection, action, setAction, closeAction, closePreview }
}

/** The section that an address asks for; undefined leaves the user's own choice. */
function sectionOfAddress({ section, action, hash }: PartyAddress): PartySection | undefined {
  if (action === 'split-party') return 'characters'
  if (section === 'funds' || action || /^(?:purse|holding)-/.test(hash)) return 'funds'
  if (hash === 'treasure-pool') return 'pool'
  return sections.find((known) => known === section)
}
