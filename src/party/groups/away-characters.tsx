import type { ReactNode } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { characterPlacement } from '#model/rules/party/character-placement.ts'
import { Person } from '#ui/icons/person.tsx'

interface AwayCharactersProps {
  table: CampaignTable
  people: readonly Purse[]
  /** What is said of each after why they are away; of whom nothing is said isn't shown. */
  children: (purse: Purse, reason: string) => ReactNode
}

/** Those who take no part in groups now. */
export function AwayCharacters({ table, people, children }: AwayCharactersProps) {
  return people.map((purse) => {
    const { downtime, shipId } = characterPlacement(table, purse)
    const reason = downtime ? `Downtime: ${downtime.name}` : shipId ? 'Aboard a ship' : ''
    const text = children(purse, reason)
    if (!text) return null
    return (
      <li key={purse.id} className="list-line group-row hint">
        <Person name={purse.name} portrait={purse.portrait} small />
        <span className="name">{purse.name}</span>
        {text}
      </li>
    )
  })
}
