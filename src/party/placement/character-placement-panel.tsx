/*
 * Lets the DM look at characters one at a time, change where they are, and settle what happens to
 * their goods after they leave. It has two shapes: a slip with a header and a chooser, or the bare
 * parts of one NPC inside its record. The panel owns the list of characters opened so far and
 * keeps their parts mounted, hiding all but the shown one. In each of them the placement editor
 * reports a departure, which brings up the question about goods; an answer to that, or a finished
 * return, settles it and renews the return form.
 */
import { compareNames } from '#model/base/compare-names.ts'
import { X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { clsx } from 'clsx'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { characterLocationId } from '#model/rules/party/character-location.ts'
import { characterPlacement, isInParty } from '#model/rules/party/character-placement.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { canReturnToParty, returnableSummary } from '#model/rules/treasure/loot-return.ts'
import { characterSheetHref } from '#shell/links/anchors.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { Select } from '#ui/controls/select.tsx'
import { Person } from '#ui/icons/person.tsx'
import { showTop } from '#ui/take-over.ts'
import { removePurse } from '../purses/remove-purse-button.tsx'
import { CharacterPlacementEditor } from './character-placement-editor.tsx'
import { DepartedCharacterPrompt } from './departed-character-prompt.tsx'
import { ReturnToPartyForm } from './return-to-party-form.tsx'
import './placement.css'

interface CharacterPlacementPanelProps {
  /** Whose placement is shown, where one chooses. */
  selectedId?: string
  /**
   * Selection belongs to the parent: the chooser only reports the new id, and the panel changes
   * once that id comes back as `selectedId`.
   */
  onSelect?: (purseId: string) => void
  onClose?: () => void
  /** Shows this one alone, as part of its record. */
  npcId?: string
}

const title = 'Character locations & downtime'
/**
 * Serves both as the chooser's accessible name and as its entry for no choice.
 */
const prompt = 'Choose a character or NPC'

/** The DM's say in where characters are, and in what happens to their things when they leave. */
export function CharacterPlacementPanel({ selectedId = '', onSelect, onClose, npcId }: CharacterPlacementPanelProps) {
  const { role } = useSeat()
  const table = useTable()
  // An `npcId` wins over a selection, and its presence alone decides between the two shapes.
  const shownId = npcId ?? selectedId
  const isSlip = npcId === undefined
  // Once shown, a character stays on the page: what was typed there outlives a look at somebody else.
  const [opened, setOpened] = useState<readonly string[]>([])
  // Setting state while rendering makes React render again at once, before anything is painted.
  // The check for an id already in the list is what ends that; without it the component would
  // render forever. The empty id of no selection is never added.
  if (shownId && !opened.includes(shownId)) setOpened([...opened, shownId])
  // Without a table the list is empty, which the early return further down turns into rendering
  // nothing. Party funds and other kinds of purse are left out, as they have no placement to edit
  // here.
  const characters = (table ? pursesToChoose(table) : [])
    .filter(({ kind }) => kind === 'character')
    .toSorted((a, b) => compareNames(a.name, b.name))
  // Undefined for an id that isn't among the characters, such as one that has since been removed.
  // The heading then falls back to the title, and every opened part is hidden.
  const shown = characters.find(({ id }) => id === shownId)
  // Attached in the slip shape only. Inside an NPC's record it stays null, so the effect below
  // doesn't scroll to this section there.
  const slip = useRef<HTMLElement>(null)
  // Runs after mounting and whenever another character is shown, not on each change to the table,
  // so saving something doesn't move the page.
  useEffect(() => {
    // Who was chosen in it leaves the focus there.
    if (slip.current?.contains(document.activeElement)) slip.current.scrollIntoView({ block: 'nearest' })
    else showTop(slip.current)
  }, [shownId])
  // This has to come after all the hooks, because React needs the same hooks in the same order on
  // every render, also while the table is still loading.
  if (role !== 'dm' || !table || characters.length === 0) return null
  return (
    <section
      ref={isSlip ? slip : undefined}
      id={isSlip ? 'character-placement' : undefined}
      tabIndex={-1}
      aria-label={title}
      className={clsx('placement', isSlip && 'placement-slip sheet')}
      data-tone={isSlip ? 'paper' : undefined}
    >
      {isSlip && (
        <header className="placement-head">
          {shown && <Person name={shown.name} portrait={shown.portrait} />}
          <div>
            <h2 className="subheading">{shown?.name ?? title}</h2>
            {shown && <p className="small hint">{placementText(table, shown)}</p>}
          </div>
          <IconButton label="Close placement" onClick={onClose}>
            <X className="ico" aria-hidden />
          </IconButton>
        </header>
      )}
      {isSlip && (
        <Select
          aria-label={prompt}
          none={prompt}
          options={characters.map((purse) => ({
            value: purse.id,
            label: `${purse.name} · ${stateText(table, purse)}`,
          }))}
          value={shown?.id}
          onChange={(value) => onSelect?.(value)}
        />
      )}
      {!isSlip && shown && (
        <p className="small hint">
          <strong>{shown.name}</strong> · {placementText(table, shown)}
        </p>
      )}
      {characters
        .filter(({ id }) => opened.includes(id))
        .map((purse) => (
          <PlacedCharacter key={purse.id} table={table} purse={purse} isSlip={isSlip} hidden={purse !== shown} />
        ))}
      <p className="small hint">
        Leaving the party keeps the same sheet, funds, inventory and history; you can then return chosen items and coins
        to the party (Return to party). Individual locations remain fixed when the party moves. NPC sheets can be shared
        separately from their records.
      </p>
    </section>
  )
}

function placementText(table: CampaignTable, purse: Purse): string {
  const { inParty, locationId, visible, shipId } = characterPlacement(table, purse)
  // The first state that fits wins: the party before a ship, a ship before a location.
  const state = inParty
    ? 'In party'
    : shipId
      ? 'Aboard a ship'
      : locationId
        ? 'At a location'
        : 'Outside party / NPC list'
  // The place is looked up separately from the placement's own location, which may be null for
  // somebody in the party.
  const place = locationLabel(readMarket(table.journal.market), characterLocationId(table, purse))
  return `${state} · ${place} · ${visible ? 'Visible record' : 'Hidden from players'}`
}

function stateText(table: CampaignTable, purse: Purse): string {
  const { downtime, inParty, visible, shipId } = characterPlacement(table, purse)
  // Downtime comes first here, so somebody who is away on a task is listed as such even if the
  // placement also says in party or aboard. Hidden is added only where it applies, as in "Ben · In
  // party · Hidden".
  return `${downtime ? 'Downtime' : inParty ? 'In party' : shipId ? 'Aboard a ship' : 'Away / NPC list'}${visible ? '' : ' · Hidden'}`
}

interface PlacedCharacterProps {
  table: CampaignTable
  purse: Purse
  isSlip: boolean
  /**
   * Hides the part without unmounting it, which is how its state survives while another character
   * is shown.
   */
  hidden: boolean
}

function PlacedCharacter({ table, purse, isSlip, hidden }: PlacedCharacterProps) {
  const part = useRef<HTMLDivElement>(null)
  // The editor also reports somebody who was merely hidden from players. If nothing can be
  // returned, the check below takes this back in the same render and no question appears.
  const [hasJustLeft, setJustLeft] = useState(false)
  // Counts settled questions and returns. It is the key of the return section, so each step up
  // discards the old form with its choices.
  const [returns, setReturns] = useState(0)
  const summary = returnableSummary(table, purse)
  // Both have to hold: there is something to return, and this character may return it at present.
  const canReturn = summary !== null && canReturnToParty(table, purse)
  // Who came back is asked about only after leaving again.
  if (hasJustLeft && !canReturn) setJustLeft(false)
  // Shared by keeping everything and by finishing a return. The button that was pressed goes away
  // with its form, so the focus moves to the surrounding part, which stays.
  const settle = () => {
    setJustLeft(false)
    setReturns(returns + 1)
    part.current?.focus({ preventScroll: true })
  }
  // The constant assertion keeps each entry a pair of href and label, so that both can be taken
  // apart with their own types below.
  const links = [
    [characterSheetHref(purse.id), 'Open character sheet'],
    ['/features/downtime', 'Review campaign downtime'],
    ['/features/time', 'Advance Session Time'],
  ] as const
  return (
    <div ref={part} tabIndex={-1} className="placement-parts" hidden={hidden}>
      {hasJustLeft && <DepartedCharacterPrompt table={table} purse={purse} onKeep={settle} />}
      <CharacterPlacementEditor
        table={table}
        purse={purse}
        // While something else is asked, that is the next step.
        variant={isSlip && !hasJustLeft ? 'primary' : 'secondary'}
        onLeft={() => setJustLeft(true)}
      />
      {!hasJustLeft && canReturn && (
        // A new one after each return: the choices of the last are done.
        <FoldSection
          key={returns}
          look="line"
          title={`Return ${purse.name}'s items and coins to the party (${summary})`}
        >
          <ReturnToPartyForm table={table} purse={purse} onDone={settle} />
        </FoldSection>
      )}
      <p className="placement-links">
        {links.map(([href, label]) => (
          <ArrowLink key={href} href={href}>
            {label}
          </ArrowLink>
        ))}
      </p>
      {/* The party's own list has theirs, and so has an NPC's record. */}
      {isSlip && !isInParty(table, purse) && (
        <Button variant="danger" className="mt-3" onClick={() => void removePurse(purse, true)}>
          Remove {purse.name}
        </Button>
      )}
    </div>
  )
}
