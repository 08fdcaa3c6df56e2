/*
 * Shows who takes part in a barter: face, name, role and, where allowed, their funds. A
 * participant is just an id, which the card and its three helpers each look up anew in the table's
 * purses, NPC records or party, so nothing is kept between renders. The face and the name also
 * serve outside the card.
 */
import { removedPurse } from '#model/records/characters/purse.ts'
import { clsx } from 'clsx'
import type { ReactNode } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { npcOf } from '#model/rules/npcs/barter/barter-table.ts'
import { canSeeCompanionFunds } from '#model/rules/party/companion-funds.ts'
import { Person } from '#ui/icons/person.tsx'
import './barter.css'

interface BarterParticipantCardProps {
  table: CampaignTable
  id: string
  showBalance?: boolean
  large?: boolean
  children?: ReactNode
}

/** Who trades, and what they can spend as far as this seat may know. */
export function BarterParticipantCard(props: BarterParticipantCardProps) {
  const { table, id, showBalance = false, large = false, children } = props
  const seat = useSeat()
  const purse = findById(table.purses, id)
  const npc = npcOf(table, id)
  const name = participantName(table, id)
  // Companion funds open up only on the large card, and only where the caller didn't already ask
  // for the balance, so the two wordings below never compete.
  const isOpen = purse !== undefined && large && !showBalance && canSeeCompanionFunds(table, purse, seat)
  return (
    <div className={clsx('barter-person', large && 'is-large')}>
      <ParticipantFace table={table} id={id} />
      <div>
        <p className="barter-person-name font-semibold">{name}</p>
        <p className="small hint">{roleOf(table, id)}</p>
        {purse && (showBalance || isOpen) && (
          <p className="small hint">
            <strong>{formatCopper(coinsToCopper(purse.coins))}</strong>{' '}
            {showBalance ? 'available funds' : 'party companion funds (read-only)'}
          </p>
        )}
        {large && npc && !showBalance && !isOpen && (
          <p className="small hint">NPC funds are private. The trade checks them when accepted.</p>
        )}
      </div>
      {children}
    </div>
  )
}

export function ParticipantFace({ table, id, small }: { table: CampaignTable; id: string; small?: boolean }) {
  const purse = findById(table.purses, id)
  // The purse's own portrait wins over its sheet's, and the NPC record is asked last.
  const portrait = purse?.portrait ?? purse?.sheet?.portrait ?? npcOf(table, id)?.portrait
  return <Person name={id && participantName(table, id)} portrait={portrait} small={small} />
}

export function participantName(table: CampaignTable, id: string): string {
  if (!id) return 'Nobody chosen'
  const { partyCharacters = [] } = readWorld(table.journal.world)
  // A character without a purse is still found in the world's party; an id in neither list reads
  // as a removed purse.
  return (findById(table.purses, id) ?? findById(partyCharacters, id))?.name ?? removedPurse
}

function roleOf(table: CampaignTable, id: string): string {
  if (!id) return ''
  const purse = findById(table.purses, id)
  if (purse?.sheet) {
    const { level, classes, species } = purse.sheet
    // Classes come before species: level 3 without classes, but with the species Elf, gives "Level
    // 3 · Elf".
    return `Level ${level} · ${classes || species || 'Character'}`
  }
  if (npcOf(table, id)) return 'Nearby trader'
  return purse?.kind === 'party' ? 'Party treasury' : 'Campaign character'
}
