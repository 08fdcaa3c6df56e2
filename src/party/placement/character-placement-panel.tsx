import { useRef, useState } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { characterPlacement } from '#model/rules/party/character-placement.ts'
import { isExchangeTreasury } from '#model/rules/party/party-funds.ts'
import { canReturnToParty, returnableSummary } from '#model/rules/treasure/loot-return.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { Select } from '#ui/controls/select.tsx'
import { CharacterPlacementEditor } from './character-placement-editor.tsx'
import { DepartedCharacterPrompt } from './departed-character-prompt.tsx'
import { ReturnToPartyForm } from './return-to-party-form.tsx'
import './placement.css'

interface CharacterPlacementPanelProps {
  /** Whose placement is shown, where one chooses. */
  selectedId?: string
  onSelect?: (purseId: string) => void
  /** Shows this one alone. */
  npcId?: string
}

const prompt = 'Choose a character or NPC'

/** The DM's say in where characters are, and in what happens to their things when they leave. */
export function CharacterPlacementPanel({ selectedId = '', onSelect, npcId }: CharacterPlacementPanelProps) {
  const { role } = useSeat()
  const table = useLedgerValue((campaign) => campaign)
  const shownId = npcId ?? selectedId
  // Once shown, a character stays on the page: what was typed there outlives a look at somebody else.
  const [opened, setOpened] = useState<readonly string[]>([])
  if (shownId && !opened.includes(shownId)) setOpened([...opened, shownId])
  if (role !== 'dm' || !table) return null
  const characters = table.purses
    .filter(({ kind, id }) => kind === 'character' && !isExchangeTreasury(table, id))
    .toSorted((a, b) => a.name.localeCompare(b.name))
  if (characters.length === 0) return null
  return (
    <section
      id={npcId === undefined ? 'character-placement' : undefined}
      tabIndex={-1}
      aria-label="Character locations & downtime"
      className="placement scroll-mt-24"
    >
      {npcId === undefined && <h2 className="heading">Character locations & downtime</h2>}
      <p className="small hint">
        Leaving the party keeps the same sheet, funds, inventory and history; you can then return chosen items and coins
        to the party (Return to party). Individual locations remain fixed when the party moves. NPC sheets can be shared
        separately from their records.
      </p>
      {npcId === undefined && (
        <Select
          className="placement-choice"
          aria-label={prompt}
          value={selectedId}
          onChange={({ currentTarget }) => onSelect?.(currentTarget.value)}
        >
          <option value="">{prompt}</option>
          {characters.map((purse) => (
            <option key={purse.id} value={purse.id}>
              {purse.name} · {stateText(table, purse)}
            </option>
          ))}
        </Select>
      )}
      {characters
        .filter(({ id }) => opened.includes(id))
        .map((purse) => (
          <PlacedCharacter key={purse.id} table={table} purse={purse} hidden={purse.id !== shownId} />
        ))}
    </section>
  )
}

function stateText(table: CampaignTable, purse: Purse): string {
  const { downtime, inParty, visible } = characterPlacement(table, purse)
  return `${downtime ? 'Downtime' : inParty ? 'In party' : 'Away / NPC list'}${visible ? '' : ' · Hidden'}`
}

interface PlacedCharacterProps {
  table: CampaignTable
  purse: Purse
  hidden: boolean
}

function PlacedCharacter({ table, purse, hidden }: PlacedCharacterProps) {
  const part = useRef<HTMLDivElement>(null)
  const [hasJustLeft, setJustLeft] = useState(false)
  const [returns, setReturns] = useState(0)
  const summary = returnableSummary(table, purse)
  const canReturn = summary !== null && canReturnToParty(table, purse)
  // Who came back is asked about only after leaving again.
  if (hasJustLeft && !canReturn) setJustLeft(false)
  const settle = () => {
    setJustLeft(false)
    setReturns(returns + 1)
    part.current?.focus({ preventScroll: true })
  }
  return (
    <div ref={part} tabIndex={-1} hidden={hidden}>
      {hasJustLeft && <DepartedCharacterPrompt table={table} purse={purse} onKeep={settle} />}
      <CharacterPlacementEditor table={table} purse={purse} onLeft={() => setJustLeft(true)} />
      {!hasJustLeft && canReturn && (
        // A new one after each return: the choices of the last are done.
        <FoldSection key={returns} title={`Return ${purse.name}'s items and coins to the party (${summary})`}>
          <ReturnToPartyForm table={table} purse={purse} onDone={settle} />
        </FoldSection>
      )}
    </div>
  )
}
