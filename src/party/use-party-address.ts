import { useLocation } from '@tanstack/react-router'
import { useState } from 'react'
import { useChangeSearch } from '#shell/links/use-change-search.ts'
import { isPartyAction, type PartyActionId, type PartyActionStart } from './actions/party-actions.ts'

export type PartySection = 'characters' | 'funds'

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
  const [followed, setFollowed] = useState('')
  const [section, setSection] = useState<PartySection>('characters')
  const [action, setAction] = useState<StartedAction>()
  if (followed !== address) {
    setFollowed(address)
    setSection(sectionOfAddress(asked) ?? section)
    setAction(isPartyAction(asked.action) ? { id: asked.action } : undefined)
  }

  const changeSearch = useChangeSearch()
  const closeAction = () => {
    setAction(undefined)
    // An action that stayed in the address could not be asked for again.
    if (asked.action) changeSearch({ section, action: undefined })
  }
  return { asked, section, setSection, action, setAction, closeAction }
}

/** The section that an address asks for; undefined leaves the user's own choice. */
function sectionOfAddress({ section, action, hash }: PartyAddress): PartySection | undefined {
  if (section === 'funds' || action || /^(?:purse|holding)-/.test(hash)) return 'funds'
  return section === 'characters' ? 'characters' : undefined
}
