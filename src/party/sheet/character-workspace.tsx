import { lazy, Suspense, useRef, useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { failureText } from '#ledger/run.ts'
import { partySheetId } from '#ledger/sheets/sheet-requests.ts'
import { SheetRouter } from '#ledger/sheets/sheet-router.ts'
import { useLedgerActions, useLedgerState, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { askConfirm, type ConfirmOptions } from '#platform/dialogs.ts'
import { draftSubjects } from '#shell/drafts/open-drafts.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { usePaneSide } from '#shell/panes/pane-side.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { NoCharacter } from '../no-character.tsx'
import { SheetImport } from './import/sheet-import.tsx'
import { PlaySheet } from './play-sheet.tsx'
import { useChosenCharacter } from './use-chosen-character.ts'
import { type CharacterChoice, type SheetLibrary, useSheetLibrary } from './use-sheet-library.ts'

const DmRollControls = lazy(async () => ({ default: (await import('./dm-roll-controls.tsx')).DmRollControls }))

/** The page of the character sheets. */
export function CharacterWorkspace() {
  const library = useSheetLibrary()
  const choice = useChosenCharacter(library)
  return (
    <AppShell>
      <CharacterSheets library={library} {...choice} />
    </AppShell>
  )
}

interface CharacterSheetsProps extends ReturnType<typeof useChosenCharacter> {
  library: SheetLibrary
}

/** The characters whose sheets can be opened here, and the sheet of one of them. */
export function CharacterSheets({ library, chosen, choose }: CharacterSheetsProps) {
  const isDm = useSeat().role === 'dm'
  const { ready, fault } = useLedgerState()
  const { characters, campaigns, hasAccount, isLoading, device, error, reload } = library
  const [isLibraryOpen, showLibrary] = useState(false)
  const place = useRef<HTMLDivElement>(null)
  const sheet = useRef<HTMLDivElement>(null)
  const mayLeave = useMayLeave()
  const change = async (id: string) => {
    const isSure = id !== '' && (await mayLeave({ title: 'Discard unsaved changes and switch characters?' }))
    if (isSure) choose(id)
    return isSure
  }
  const openLibrary = () => {
    showLibrary(true)
    requestAnimationFrame(() => place.current?.scrollIntoView({ block: 'start' }))
  }
  // Without an account, a player's characters come from the DM: there is only a choice to make, if any.
  const hasChoice = characters !== undefined && (isDm || hasAccount || characters.length > 1)
  const choice = hasChoice && (
    <div ref={place} className="character-library">
      <Library
        library={library}
        characters={characters}
        chosen={chosen}
        isDm={isDm}
        isOpen={isLibraryOpen || characters.length === 0}
        onToggle={showLibrary}
        onChoose={change}
        onCreated={choose}
      />
    </div>
  )
  const hosted = campaigns.filter(({ role }) => role === 'dm')
  return (
    <section aria-label="Interactive characters">
      {isDm ? (
        <FeatureHeader
          className="character-head"
          eyebrow="YOUR ADVENTURER, EVERYWHERE"
          title="Character sheets"
          subtitle="Your sheet, funds and inventory — on phone or computer."
          primary={
            <span className="grid justify-items-end">
              {hosted.length > 0 && (
                <AppLink href="#dm-roll-controls" className="link">
                  All rolls
                </AppLink>
              )}
              <AccountLink />
            </span>
          }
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
      <ErrorLine>{error}</ErrorLine>
      {!ready && !fault && (
        <p role="status" className="content">
          Opening your characters…
        </p>
      )}
      {isDm && choice}
      {ready && chosen && (
        <div ref={sheet} className="sheet-page">
          <PlaySheet
            key={chosen}
            id={chosen}
            profileId={characters?.find(({ id }) => id === chosen)?.profileId}
            campaigns={campaigns}
            device={device}
            onChanged={reload}
            crumbs={!isDm && <Crumbs />}
            onLibrary={!isDm && hasChoice ? openLibrary : undefined}
          />
        </div>
      )}
      {characters?.length === 0 &&
        !isLoading &&
        (isDm || hasAccount ? <EmptyState title="No characters yet." /> : <NoCharacter />)}
      {!isDm && choice}
      {hosted.length > 0 && (
        <Suspense>
          <DmRollControls
            campaigns={hosted}
            shown={chosen}
            onShow={(id) =>
              void change(id).then((isShown) => isShown && sheet.current?.scrollIntoView({ block: 'start' }))
            }
          />
        </Suspense>
      )}
    </section>
  )
}

/** Asks before a sheet with unsaved changes gives way to another one. */
function useMayLeave() {
  const side = usePaneSide()
  return async (question: ConfirmOptions) =>
    draftSubjects(side).length === 0 || (await askConfirm({ ...question, tone: 'discard' }))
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
  return (
    <AppLink href="/account" className="link">
      My account
    </AppLink>
  )
}

interface LibraryProps {
  library: SheetLibrary
  characters: readonly CharacterChoice[]
  chosen: string | undefined
  isDm: boolean
  isOpen: boolean
  onToggle: (isOpen: boolean) => void
  onChoose: (id: string) => Promise<unknown>
  onCreated: (id: string) => void
}

function Library({ library, characters, chosen, isDm, isOpen, onToggle, onChoose, onCreated }: LibraryProps) {
  const { hasAccount, isLoading, reload } = library
  const { joined, mine } = useRoomLink()
  const { createCharacter } = useLedgerActions()
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState('')
  // Until there is an answer, another try makes the same character.
  const asked = useRef<{ sheet?: CharacterSheet; requestKey: string }>({ requestKey: '' })
  const mayLeave = useMayLeave()
  const createForAccount = async (sheet: CharacterSheet = blank) => {
    if (asked.current.sheet !== sheet) asked.current = { sheet, requestKey: randomId() }
    const { id } = await SheetRouter('sheets/save', { sheet, requestKey: asked.current.requestKey })
    asked.current = { requestKey: '' }
    reload()
    return id
  }
  const create = async (sheet?: CharacterSheet, isAccountOnly = !isDm) => {
    if (!(await mayLeave({ title: 'Discard unsaved changes?', body: 'You are about to open a new character.' }))) return
    onCreated(isAccountOnly ? await createForAccount(sheet) : partySheetId(await createCharacter(sheet)))
  }
  const createBlank = async (isAccountOnly?: boolean) => {
    setBusy(true)
    setError('')
    await create(undefined, isAccountOnly).catch((failure: unknown) =>
      setError(failureText(failure, 'Unable to complete the request.')),
    )
    setBusy(false)
  }
  // The DM's new characters go into the campaign, a player's to the account.
  const isOff = isBusy || (isDm ? joined && !mine : !hasAccount)
  return (
    <>
      {(isDm || hasAccount) && (
        <SheetImport label="Import a new character" disabled={isOff} onImport={(sheet) => create(sheet)} />
      )}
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
            value={chosen ?? ''}
            onChange={({ currentTarget }) => void onChoose(currentTarget.value)}
          >
            <option value="">Choose a character</option>
            {characters.map(({ id, name }) => (
              <option key={id} value={id}>
                {name}
              </option>
            ))}
          </Select>
        </FormField>
        {(isDm || hasAccount) && (
          <Button variant="secondary" disabled={isOff} onClick={() => void createBlank()}>
            Create character
          </Button>
        )}
        {hasAccount && (
          <>
            {isDm && (
              <Button variant="secondary" disabled={isBusy} onClick={() => void createBlank(true)}>
                Create account-only character
              </Button>
            )}
            <Button variant="ghost" disabled={isLoading} onClick={reload}>
              Refresh character list
            </Button>
          </>
        )}
      </Disclosure>
      <ErrorLine>{error}</ErrorLine>
    </>
  )
}

const blank = blankCharacterSheet()
