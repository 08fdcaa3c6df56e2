import { useCallback, useRef, useState } from 'react'
import { useLedgerActions, useLedgerState, useLedgerValue, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { failureText } from '#ledger/run.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { canViewSheet } from '#model/rules/party/can-view-sheet.ts'
import { isExchangeTreasury } from '#model/rules/party/party-funds.ts'
import { askConfirm, type ConfirmOptions } from '#platform/dialogs.ts'
import { draftSubjects } from '#shell/drafts/open-drafts.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { useShellSlots } from '#shell/frame/shell-slots.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { usePaneSide } from '#shell/panes/pane-side.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { SheetImport } from './import/sheet-import.tsx'
import { PlaySheet } from './play-sheet.tsx'
import { type CharacterChoice, useChosenCharacter } from './use-chosen-character.ts'

/** The characters that this seat may look at, and the sheet of one of them. */
export function CharacterWorkspace() {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const { ready, fault } = useLedgerState()
  const characters = useLedgerValue(
    useCallback(
      (table: CampaignTable): CharacterChoice[] =>
        table.purses
          .filter(({ kind, id }) => kind === 'character' && !isExchangeTreasury(table, id))
          .filter((purse) => canViewSheet(table, purse, seat))
          .map(({ id, name }) => ({ id, name })),
      [seat],
    ),
  )
  const { chosen, choose } = useChosenCharacter(characters ?? [])
  const [hasLibrary, showLibrary] = useState(false)
  const library = useRef<HTMLDivElement>(null)
  const openLibrary = () => {
    showLibrary(true)
    requestAnimationFrame(() => library.current?.scrollIntoView({ block: 'start' }))
  }
  // A player's characters come from the DM: there is only a choice to make, if any.
  const hasChoice = characters !== undefined && (isDm || characters.length > 1)
  const choice = hasChoice && (
    <div ref={library} className="character-library">
      <Library
        characters={characters}
        chosen={chosen}
        isDm={isDm}
        isOpen={hasLibrary}
        onToggle={showLibrary}
        onChoose={choose}
      />
    </div>
  )
  return (
    <AppShell>
      <section aria-label="Interactive characters">
        {isDm ? (
          <FeatureHeader
            className="character-head"
            eyebrow="YOUR ADVENTURER, EVERYWHERE"
            title="Character sheets"
            subtitle="Your sheet, funds and inventory — on phone or computer."
            primary={<AccountLink />}
          />
        ) : (
          <h1 className="read-aloud">Character sheets</h1>
        )}
        {!isDm && !chosen && (
          <div className="place">
            <Crumbs />
          </div>
        )}
        <ErrorLine>{fault}</ErrorLine>
        {!ready && !fault && (
          <p role="status" className="content">
            Opening your characters…
          </p>
        )}
        {isDm && choice}
        {chosen && (
          <PlaySheet
            key={chosen.id}
            purseId={chosen.id}
            crumbs={!isDm && <Crumbs />}
            onLibrary={!isDm && hasChoice ? openLibrary : undefined}
          />
        )}
        {characters?.length === 0 && (
          <EmptyState title={isDm ? 'No characters yet.' : 'No character assigned on this device.'} />
        )}
        {!isDm && choice}
      </section>
    </AppShell>
  )
}

function Crumbs() {
  return (
    <div className="bearer-crumbs">
      <nav aria-label="Breadcrumb">
        <AppLink href="/?view=home" className="link">
          Home
        </AppLink>
        <span aria-hidden className="hint">
          {' › '}
        </span>
        <span aria-current="page" className="small hint">
          Character sheet
        </span>
      </nav>
      <AccountLink />
    </div>
  )
}

function AccountLink() {
  const { hasScreen } = useShellSlots()
  return (
    hasScreen('/account') && (
      <AppLink href="/account" className="link">
        My account
      </AppLink>
    )
  )
}

interface LibraryProps {
  characters: readonly CharacterChoice[]
  chosen: CharacterChoice | undefined
  isDm: boolean
  isOpen: boolean
  onToggle: (isOpen: boolean) => void
  onChoose: (purseId: string) => void
}

function Library({ characters, chosen, isDm, isOpen, onToggle, onChoose }: LibraryProps) {
  const { joined, mine } = useRoomLink()
  const { createCharacter } = useLedgerActions()
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const side = usePaneSide()
  const mayLeave = async (question: ConfirmOptions) =>
    draftSubjects(side).length === 0 || (await askConfirm({ ...question, tone: 'discard' }))
  const choose = async (purseId: string) => {
    if (purseId && (await mayLeave({ title: 'Discard unsaved changes and switch characters?' }))) onChoose(purseId)
  }
  const create = async (sheet?: CharacterSheet) => {
    if (!(await mayLeave({ title: 'Discard unsaved changes?', body: 'You are about to open a new character.' }))) return
    onChoose(await createCharacter(sheet))
  }
  const createBlank = async () => {
    setBusy(true)
    setError('')
    await create().catch((failure: unknown) => setError(failureText(failure, 'Unable to complete the request.')))
    setBusy(false)
  }
  const isOff = isBusy || (joined && !mine)
  return (
    <>
      {isDm && <SheetImport label="Import a new character" disabled={isOff} onImport={(sheet) => create(sheet)} />}
      <Disclosure
        variant="inline"
        summary={<span className="caps">My characters · select, create or import</span>}
        open={isOpen}
        onToggle={({ currentTarget }) => onToggle(currentTarget.open)}
        bodyClassName="character-choice"
      >
        <FormField label="Character">
          <Select
            aria-label="Choose character"
            value={chosen?.id ?? ''}
            onChange={({ currentTarget }) => void choose(currentTarget.value)}
          >
            <option value="">Choose a character</option>
            {characters.map(({ id, name }) => (
              <option key={id} value={id}>
                {name}
              </option>
            ))}
          </Select>
        </FormField>
        {isDm && (
          <Button variant="secondary" disabled={isOff} onClick={() => void createBlank()}>
            Create character
          </Button>
        )}
      </Disclosure>
      <ErrorLine>{error}</ErrorLine>
    </>
  )
}
