/*
 * Shows the chosen character's sheet along with the ways to get to another one. The choice itself
 * comes in through the props from useChosenCharacter; what is kept here is whether the library is
 * unfolded. The DM is sent to the separate list at /characters, while a player gets the Library
 * below the sheet, whose select and new characters both lead back to `choose`. Loading, errors and
 * the lack of a character each have their own message.
 */
import { useNavigate } from '@tanstack/react-router'
import { useRef, useState } from 'react'
import { useLedgerState, useSeat } from '#ledger/use-ledger.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { NoCharacter } from '../no-character.tsx'
import { SheetImport } from './import/sheet-import.tsx'
import { PlaySheet } from './play-sheet.tsx'
import type { useChosenCharacter } from './use-chosen-character.ts'
import { useMayLeave } from './use-may-leave.ts'
import { useNewCharacter } from './use-new-character.ts'
import type { CharacterChoice, SheetLibrary } from './use-sheet-library.ts'

/**
 * The props are whatever useChosenCharacter returns plus the library, so a change to that hook's
 * result changes this component's props too.
 */
interface CharacterSheetsProps extends ReturnType<typeof useChosenCharacter> {
  library: SheetLibrary
}

/** The sheet of one character, and the choice of another one. */
export function CharacterSheets({ library, chosen, choose, isOpen, gone, isUnseated }: CharacterSheetsProps) {
  const isDm = useSeat().role === 'dm'
  const { ready, fault } = useLedgerState()
  const { characters, campaigns, hasAccount, isLoading, device, error } = library
  // One of three reasons for an open library: it also opens when the chosen character is gone or
  // the list is empty.
  const [isLibraryOpen, showLibrary] = useState(false)
  // Null while no library is rendered, for the DM among others, hence the optional call when
  // scrolling.
  const place = useRef<HTMLDivElement>(null)
  const navigate = useNavigate()
  const openLibrary = () => {
    // The DM has no library on this page, so there is nothing here to unfold or scroll to.
    if (isDm) return void navigate({ to: '/characters' })
    showLibrary(true)
    // Waits for the next frame, so that the library can be unfolded before the page scrolls to it.
    requestAnimationFrame(() => place.current?.scrollIntoView({ block: 'start' }))
  }
  // Without an account, a player's characters come from the DM: there is only a choice to make, if any.
  const hasChoice = characters !== undefined && (isDm || hasAccount || gone || characters.length > 1)
  // The key on PlaySheet mounts a new one for each character, so state of one sheet cannot carry
  // over to the next. A sheet that is already open is shown even before the ledger is ready, and
  // the loading line is then left out.
  return (
    <section aria-label="Interactive characters">
      <h1 className="read-aloud">Character sheets</h1>
      {!chosen && (
        <div className="place">
          <Crumbs />
        </div>
      )}
      {(fault || error) && (
        <div className="content">
          <ErrorLine>{fault}</ErrorLine>
          <ErrorLine>{error}</ErrorLine>
        </div>
      )}
      {!ready && !isOpen && !fault && (
        <p role="status" className="content">
          Opening your characters…
        </p>
      )}
      {(ready || isOpen) && chosen && (
        <div className="sheet-page">
          <PlaySheet
            key={chosen}
            id={chosen}
            gone={gone}
            profileId={characters?.find(({ id }) => id === chosen)?.profileId}
            campaigns={campaigns}
            device={device}
            crumbs={isDm ? <WayToAll /> : <Crumbs />}
            onLibrary={hasChoice ? openLibrary : undefined}
          />
        </div>
      )}
      {isUnseated && <NoCharacter />}
      {characters?.length === 0 &&
        !isLoading &&
        !isUnseated &&
        (hasAccount ? <EmptyState title="No characters yet." /> : <NoCharacter />)}
      {hasChoice && !isDm && (
        <div ref={place} className="character-library">
          <Library
            library={library}
            characters={characters}
            chosen={chosen}
            isOpen={isLibraryOpen || Boolean(gone) || characters.length === 0}
            onToggle={showLibrary}
            onChoose={choose}
          />
        </div>
      )}
    </section>
  )
}

/**
 * For the DM, whose way back is the list of sheets and not the home page.
 */
function WayToAll() {
  return (
    <div className="bearer-crumbs">
      <TextLink href="/characters">
        <span className="arrow arrow--back">←</span> Character sheets
      </TextLink>
    </div>
  )
}

/**
 * Stands above the page while nobody is chosen; with a character it is handed to PlaySheet, for
 * players only.
 */
function Crumbs() {
  return (
    <div className="bearer-crumbs">
      <nav aria-label="Breadcrumb">
        <TextLink href="/?view=home">Home</TextLink>
        <span aria-hidden className="hint">
          {' › '}
        </span>
        <span aria-current="page" className="small hint">
          Character sheet
        </span>
      </nav>
      <TextLink href="/account">My account</TextLink>
    </div>
  )
}

interface LibraryProps {
  library: SheetLibrary
  /**
   * Passed apart from the library, because the caller has already made sure that the list is
   * there.
   */
  characters: readonly CharacterChoice[]
  chosen: string | undefined
  /**
   * Worked out by the caller from its flag, a gone character and an empty list; onToggle sets the
   * flag alone.
   */
  isOpen: boolean
  onToggle: (isOpen: boolean) => void
  onChoose: (id: string) => void
}

/** A player's characters. */
function Library({ library, characters, chosen, isOpen, onToggle, onChoose }: LibraryProps) {
  const { hasAccount, isLoading, reload } = library
  // Here `onChoose` takes the place that the DM's list gives to onCreated, so a new character
  // becomes the chosen one without passing through `change`.
  const { create, createBlank, isOff, error } = useNewCharacter(library, onChoose)
  const mayLeave = useMayLeave()
  const change = async (id: string) => {
    // The empty value of "Choose a character" is ignored. If the player prefers to stay with
    // unsaved changes, onChoose is not called, and `chosen` keeps the select on the present
    // character.
    if (id && (await mayLeave({ title: 'Discard unsaved changes and switch characters?' }))) onChoose(id)
  }
  return (
    <>
      {hasAccount && (
        <SheetImport label="Import a new character" disabled={isOff} onImport={(sheet) => create(sheet)} />
      )}
      <Disclosure
        variant="inline"
        summary={<span className="caps">My characters · select, create or import</span>}
        open={isOpen}
        onToggle={({ currentTarget }) => onToggle(currentTarget.open)}
        bodyClassName="character-choice"
      >
        <SelectField
          label="Character"
          aria-label="Choose character"
          none="Choose a character"
          options={characters}
          value={chosen}
          onChange={(value) => void change(value)}
        />
        {hasAccount && (
          <>
            <Button variant="secondary" disabled={isOff} onClick={() => void createBlank()}>
              Create character
            </Button>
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
