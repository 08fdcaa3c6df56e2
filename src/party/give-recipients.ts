import { compareNames } from '#model/base/compare-names.ts'
import { useEffect, useState } from 'react'
import { useIsPlayerCopy } from '#ledger/use-is-player-copy.ts'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { isInParty, isPlayerCharacter } from '#model/rules/party/character-placement.ts'
import { partyFunds, pursesToChoose } from '#model/rules/party/party-funds.ts'
import { failureText } from '#platform/failure-text.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import { loadPlayerLinkRecords } from '#storage/db/player-link-records.ts'

export interface Recipient {
  id: string
  name: string
}

interface Recipients {
  recipients: readonly Recipient[]
  rosterError: string
}

/** Whom somebody can give to, but not the one who gives. */
export function useGiveRecipients(fromId?: string): Recipients {
  const isDm = useSeat().role === 'dm'
  const table = useTable()
  const { roster, rosterError } = useRoster(table?.purses.length)
  const everybody = roster ?? (table && (isDm ? pursesToChoose(table) : playersAndFunds(table))) ?? []
  // Most of what is given stays in the party, which fifty people of the world would hide.
  const party = new Set(isDm ? table?.purses.filter((purse) => isInParty(table, purse)).map(({ id }) => id) : [])
  const recipients = everybody
    .filter(({ id }) => id !== fromId)
    .map(({ id, name }) => ({ id, name }))
    .toSorted((a, b) => Number(party.has(b.id)) - Number(party.has(a.id)) || compareNames(a.name, b.name))
  return { recipients, rosterError }
}

/** A player's view of a campaign knows the others by name only. Whoever is in the party may add to what it shares. */
function playersAndFunds(table: CampaignTable): readonly Recipient[] {
  const named = readWorld(table.journal.world).partyCharacters
  const characters = named ?? table.purses.filter((purse) => isPlayerCharacter(table, purse))
  return [...characters, ...partyFunds(table)]
}

const unreadable = 'The player list on this device could not be read'

/** Whom a player's own device knows from the file that it was begun with. It is read again when another one was opened. */
function useRoster(purseCount: number | undefined) {
  const isCopy = useIsPlayerCopy()
  const [read, setRead] = useState<{ roster: readonly Recipient[]; rosterError: string }>()
  useEffect(() => {
    if (!isCopy) return undefined
    return whileWanted(
      () => loadPlayerLinkRecords('roster'),
      (roster) => setRead({ roster, rosterError: '' }),
      (error) => {
        const why = failureText(error, '')
        setRead({ roster: [], rosterError: why ? `${unreadable}: ${why}` : `${unreadable}.` })
      },
    )
  }, [isCopy, purseCount])
  return isCopy ? (read ?? { roster: [], rosterError: '' }) : { roster: undefined, rosterError: '' }
}

/** Who is away from the party and still has goods: what can't be returned to it, such as a property, is given. */
export function giversAway(table: CampaignTable): Purse[] {
  const holders = new Set(table.holdings.map(({ purseId }) => purseId))
  return pursesToChoose(table)
    .filter((purse) => holders.has(purse.id) && !isInParty(table, purse))
    .toSorted((a, b) => compareNames(a.name, b.name))
}
