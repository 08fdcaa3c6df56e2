/*
 * Opens one encounter and leads it through battle, building, loot and rolls, with the steps that
 * save, start and conclude it above the tabs. `useOpenEncounter` holds the saved version and the
 * draft side by side, and that one object goes down to the parts, so they agree on what is
 * unsaved. A step in `Keep` first looks for fields that can't be read, then runs, and `onSaved` is
 * told only if it succeeded. Focus, scrolling, the fault check and the save shortcut all work on
 * the article, through the ref `part`.
 */
import { type Ref, type RefObject, useEffect, useEffectEvent, useImperativeHandle, useRef, useState } from 'react'
import { lootTransferred } from '#ledger/encounters/encounter-awards.ts'
import { type OpenEncounter, useOpenEncounter } from '#ledger/encounters/use-open-encounter.ts'
import { clsx } from 'clsx'
import { reportFailure } from '#ledger/run.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { lootAwardReadiness } from '#model/rules/encounters/award-readiness.ts'
import { askConfirm, type SaveCopy } from '#platform/dialogs.ts'
import { downloadJson } from '#platform/save-file.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { useKeptFields } from '#shell/drafts/use-kept-fields.ts'
import { SceneDrawing } from '#shell/scenery/scene-drawing.tsx'
import { isSaveChord } from '#shell/shortcuts/key-reader.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { PlayerDisplayButton } from '#tabletop/display/player-display-button.tsx'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { QuietButton } from '#ui/controls/quiet-button.tsx'
import { reportFault } from '#ui/controls/report-fault.ts'
import { tabPanel, Tabs } from '#ui/menus/tabs.tsx'
import { comeAlong, goOnFrom } from '#ui/use-addressed.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { focusFirst } from '#ui/focus-around.ts'
import { BattleTracker } from '../battle/battle-tracker.tsx'
import { EncounterRolls } from '../battle/encounter-rolls.tsx'
import { EncounterBuilder } from '../builder/encounter-builder.tsx'
import { blankSearch } from '../builder/enemy-finder.tsx'
import { LootTab } from '../loot/loot-tab.tsx'
import type { XpChoice } from '../loot/xp-choice.ts'
import { useIsCampaignOpen } from '../use-is-campaign-open.ts'
import { type EncounterFile, encounterFileName } from './encounter-file.ts'
import { PrintedEncounter } from './printed-encounter.tsx'

interface EncounterEditorProps {
  ref?: Ref<OpenEncounter>
  id: string
  /** The campaign that it belongs to, if that isn't the open one: there its loot goes. */
  elsewhere?: string | undefined
  /** Whoever opened it wants to see its loot. */
  showsLoot?: boolean
  /** The address asks for it: whoever goes by keyboard goes on there. */
  isAddressed?: boolean
  /** The combatant whom they want to see. */
  soughtId?: string | undefined
  /** The list of encounters tells something else by now. */
  onSaved: () => void
  /**
   * Gets the saved body and not the draft. Without this callback there is no Duplicate button.
   */
  onDuplicate?: (saved: Encounter) => void
  /** Another window, or another device, deleted it while it was open here. */
  onPutBack?: (last: Encounter) => void
  /**
   * Gets the saved name, which a draft may have changed since, and a way to download the draft
   * before it goes.
   */
  onRemove?: (name: string, copy: SaveCopy) => void
}

/**
 * `as const` makes these ids the type of the current tab. A tab added here needs its own branch in
 * the panel below, or it opens with no content of its own.
 */
const tabs = [
  { id: 'battle', label: 'Battle tracker' },
  { id: 'build', label: 'Builder & generator' },
  { id: 'loot', label: 'Loot & rewards' },
  { id: 'rolls', label: 'Roll history' },
] as const

/** One encounter, from its first draft to the end of the fight. */
export function EncounterEditor({ ref, id, ...rest }: EncounterEditorProps) {
  const open = useOpenEncounter(id)
  const { saved, encounter, isDirty, error } = open
  // With no dependency list the handle is renewed on each render, so whoever holds `ref` reads the
  // present state and not that of the first render.
  useImperativeHandle(ref, () => open)
  // What the device keeps is still here when the DM comes back; what only this page has is at stake.
  useDraftGuard(isDirty && isGuestSession(), 'encounter')
  // The article is there before its contents have loaded, so the effects further down find this
  // ref filled when they first run.
  const part = useRef<HTMLElement>(null)
  return (
    // The same one before and after it has loaded: who opened the encounter may have the focus here.
    <article ref={part} id="encounter" tabIndex={-1} className="encounter" aria-label={encounter?.name}>
      {saved && encounter ? (
        <LoadedEncounter part={part} open={open} saved={saved} encounter={encounter} {...rest} />
      ) : (
        <div className="content">
          {error ? <ErrorLine>{error}</ErrorLine> : <p role="status">Loading encounter…</p>}
        </div>
      )}
    </article>
  )
}

/**
 * `EncounterEditor` mounts this only once both the saved version and the draft are there, so
 * nothing below has to ask whether they are.
 */
interface LoadedEncounterProps extends Pick<
  EncounterEditorProps,
  'elsewhere' | 'onSaved' | 'onDuplicate' | 'onPutBack' | 'onRemove' | 'showsLoot' | 'isAddressed' | 'soughtId'
> {
  part: RefObject<HTMLElement | null>
  open: OpenEncounter
  saved: NonNullable<OpenEncounter['saved']>
  encounter: Encounter
}

function LoadedEncounter(props: LoadedEncounterProps) {
  const { part, open, saved, encounter, showsLoot, isAddressed, onSaved, onDuplicate, onPutBack, onRemove } = props
  const { id, isDirty, isGone = false, error, change } = open
  const { status, readOnly = false } = saved
  // Given loot, a closed campaign and a deleted encounter all lock it. A review doesn't: the DM
  // can still change the encounter then, or go back to the fight.
  const isLocked = status === 'awarded' || readOnly || isGone
  // With no fight on the map there is no id to compare, which gives false; the fallback stands in
  // for a ledger without a value.
  const isOnMap = useLedgerValue((table) => readWorld(table.journal.world).combat?.encounterId === id) ?? false
  // Keeps Delete off while the map has this fight. Once the loot is awarded, a combat that still
  // names the encounter no longer counts.
  const isFought = isOnMap && status !== 'awarded'
  // Read on the first render only: `review` opens on the loot and `active` on the battle, unless
  // `showsLoot` is set. A later change of status moves no tab by itself; `showTab` has to be
  // called.
  const [tab, setTab] = useState<(typeof tabs)[number]['id']>(
    showsLoot || status === 'review' || status === 'awarded' ? 'loot' : 'battle',
  )
  const [xp, setXp] = useXpChoice(id, status === 'awarded')
  // The combatant added last, for the tracker to point out; any change of tab through `showTab`
  // forgets it.
  const [newId, setNewId] = useState<string>()
  // Starts from the prop but is kept apart from it, so that it can be dropped: coming back to the
  // battle later doesn't seek the same combatant again.
  const [soughtId, setSoughtId] = useState(props.soughtId)
  // Kept here because the builder is unmounted with its tab; held in there, the search would be
  // lost on each visit to another one.
  const [search, setSearch] = useState(blankSearch)
  // A fight that goes on shows whose turn it is instead.
  const [beginsAtTop] = useState(!encounter.activeId && !soughtId)
  // `beginsAtTop` is never set again and the ref stays the same, so after the first run only a
  // change of `isAddressed` repeats this.
  useEffect(() => {
    if (beginsAtTop) bringToTop(part.current)
    if (isAddressed) comeAlong(part.current)
  }, [beginsAtTop, isAddressed, part])
  // Takes the draft as it is on the screen, unsaved changes included, but the status and the award
  // from the saved version.
  const exportDraft = () =>
    downloadJson(encounterFileName(encounter.name), {
      body: encounter,
      status,
      award: saved.award,
    } satisfies EncounterFile)
  // The tabs come here only if no field has a fault, since leaving would unmount that field with
  // what was typed into it. Both marks are cleared because they belong to one visit to the battle.
  const showTab = (next: typeof tab) => {
    setTab(next)
    setNewId(undefined)
    setSoughtId(undefined)
  }
  return (
    <>
      <header className="encounter-head">
        <p className="caps hint">{status === 'review' ? 'Ready for loot review' : status}</p>
        <h2 className="title">{encounter.name}</h2>
        <Standing open={open} elsewhere={props.elsewhere} isLocked={isLocked} />
      </header>
      {!isLocked && (
        <Keep
          open={open}
          part={part}
          onSaved={onSaved}
          onStart={() => showTab('battle')}
          onConclude={() => showTab('loot')}
        />
      )}
      <div className="encounter-sections">
        <SceneDrawing />
        <div className="ground">
          <Tabs
            label="Encounter sections"
            prefix="encounter"
            tabs={tabs}
            current={tab}
            onChange={(next) => reportFault(part.current) || showTab(next)}
          />
          <div className="encounter-minor">
            {!isGone && <ReloadButton open={open} />}
            <Button variant="ghost" onClick={() => void reportFailure(exportDraft)}>
              Export draft
            </Button>
            {onDuplicate && !readOnly && !isGone && (
              <Button
                variant="ghost"
                offBecause={isDirty ? 'Save or reload first: the copy is made from the saved encounter.' : undefined}
                onClick={() => onDuplicate(saved.body)}
              >
                Duplicate
              </Button>
            )}
            {onRemove && !readOnly && !isGone && (
              <Button
                variant="ghost"
                offBecause={isFought ? 'End its fight on the map first.' : undefined}
                onClick={() => onRemove(saved.body.name, exportDraft)}
              >
                Delete
              </Button>
            )}
          </div>
        </div>
      </div>
      <div className="encounter-messages">
        {isGone ? (
          <div className="banner banner--danger">
            <ErrorLine>{encounter.name} isn’t here any more. This is the last there is of it.</ErrorLine>
            {onPutBack && (
              <Button variant="secondary" onClick={() => onPutBack(encounter)}>
                Put it back
              </Button>
            )}
          </div>
        ) : (
          <ErrorLine>{error}</ErrorLine>
        )}
      </div>
      {readOnly && (
        <p className="banner">
          This campaign is closed. Reopen it in My account before changing encounters or rolling. You can still read its
          history or export a draft for preparation.
        </p>
      )}
      <div className="encounter-part" {...tabPanel('encounter', tab)}>
        {tab !== 'rolls' && !(tab === 'loot' && status === 'awarded') && <PrintedEncounter encounter={encounter} />}
        {tab === 'battle' && (
          <BattleTracker
            id={id}
            code={saved.code}
            encounter={encounter}
            change={open.writeDown}
            play={open.play}
            isLocked={isLocked}
            // Many a fight is never started: its first turn begins it, too.
            isRunning={status === 'active' || (status === 'draft' && encounter.activeId !== '')}
            newId={newId}
            soughtId={soughtId}
            onAdd={setNewId}
            onBuild={() => showTab('build')}
            saved={saved.body}
            isShown={isOnMap && status === 'active' && !open.isBusy}
            save={() => void open.save().then((isSaved) => isSaved && onSaved())}
          />
        )}
        {tab === 'build' && (
          <EncounterBuilder
            encounter={encounter}
            code={saved.code}
            change={change}
            isLocked={isLocked}
            isInReview={status === 'review'}
            search={search}
            setSearch={setSearch}
            onAdd={(combatantId) => {
              // Not through `showTab`: it would clear the new id in the same update, and the
              // tracker would never get it.
              setNewId(combatantId)
              setTab('battle')
            }}
          />
        )}
        {tab === 'loot' && (
          <LootTab
            open={open}
            saved={saved}
            encounter={encounter}
            isLocked={isLocked}
            xp={xp}
            setXp={setXp}
            onRename={() => showTab('build')}
            onSaved={onSaved}
          />
        )}
        {tab === 'rolls' && <EncounterRolls open={open} isClosed={isLocked || status === 'review'} />}
      </div>
    </>
  )
}

/** What the DM chose of the experience. No save takes it along, so it waits on the device until it is given. */
function useXpChoice(id: string, isGiven: boolean) {
  // Partial, as it has just the fields that the DM has touched so far.
  const [choice, setChoice] = useState<Partial<XpChoice>>({})
  // A choice that is given, or still empty, is handed on as undefined and not as an empty object.
  const isKept = !isGiven && Object.keys(choice).length > 0
  // What was kept goes underneath what has been chosen meanwhile: with `{a: 1, b: 2}` kept and
  // `{b: 3}` chosen, the result is `{a: 1, b: 3}`.
  useKeptFields(`experience/${id}`, isKept ? choice : undefined, (left) => setChoice((now) => ({ ...left, ...now })))
  // Here the newer fields win and the others stay, so a caller can pass just the one that changed.
  return [choice, (next: Partial<XpChoice>) => setChoice((now) => ({ ...now, ...next }))] as const
}

/** Where the list stands above the encounter, and not beside it. */
function bringToTop(part: HTMLElement | null): void {
  // Relies on the list being the element right before the article; without one, nothing moves.
  const list = part?.previousElementSibling
  // A list that ends at 300 above an article that starts at 320 counts as above it. Side by side,
  // the list ends at 900, say, and the article starts at 100, so the page stays where it is.
  if (part && list && list.getBoundingClientRect().bottom <= part.getBoundingClientRect().top) goOnFrom(part)
}

/** How much of it is saved, and what that keeps from happening. */
function Standing({
  open,
  elsewhere,
  isLocked,
}: Pick<LoadedEncounterProps, 'open' | 'elsewhere'> & { isLocked: boolean }) {
  const { id, isDirty, isGone, saved, notice } = open
  const isCampaignOpen = useIsCampaignOpen(saved?.code ?? '')
  const missing = missingToConclude(open)
  // The order matters: an id that begins with `local-`, or a version that still waits to be sent,
  // is on this device whatever its code says. Only then does `personal` mean the profile, and what
  // is left belongs to a campaign.
  const savedAt =
    id.startsWith('local-') || saved?.isWaiting
      ? 'Saved on this device'
      : saved?.code === 'personal'
        ? 'Saved to your profile'
        : `Saved to ${elsewhere ?? 'the campaign'}`
  // Stands below the hook, which has to run on each render, also on the one where the encounter
  // turns out to be gone.
  if (isGone) return null
  // The buttons in `Keep` point to the ids `encounter-unsaved` and `encounter-missing` for their
  // descriptions, so a new id has to change in both places.
  return (
    <div className="encounter-standing small">
      {isDirty ? <Badge tone="strong">Unsaved changes</Badge> : <Badge>{savedAt}</Badge>}
      {isCampaignOpen && <PlayerDisplayButton icon encounterId={id} />}
      <p role="status" aria-live={notice === lootTransferred ? 'off' : 'polite'}>
        {notice}
      </p>
      {isDirty && (
        <p id="encounter-unsaved" className="encounter-unsaved">
          {saved?.status === 'awarded'
            ? 'Its loot was handed out before these could be saved. Reload drops them.'
            : 'Save changes before rolling, starting, concluding or transferring loot.'}
        </p>
      )}
      {saved?.isWaiting && <p>The campaign gets it as soon as the room can be reached.</p>}
      {!isLocked && saved?.status !== 'review' && missing.length > 0 && (
        <p id="encounter-missing" className={clsx(isDirty && missing.length === 1 && 'encounter-unsaved')}>
          <strong>Before concluding</strong> {missing.join(' ')}
        </p>
      )}
    </div>
  )
}

/**
 * Measures the draft against the saved status and purses. `Standing` words the result and `Keep`
 * turns its button off by it, so the reason shown and the button agree.
 */
function missingToConclude({ encounter, saved, isDirty }: OpenEncounter): string[] {
  if (!encounter || !saved) return []
  return lootAwardReadiness({
    status: saved.status,
    body: encounter,
    recipients: saved.purses,
    dirty: isDirty,
    // What is being saved is saved in a moment: telling it would only move the page.
    busy: false,
    closed: saved.readOnly ?? false,
    personal: saved.code === 'personal',
  }).conclude
}

/**
 * `onStart` is called once the start has succeeded, `onConclude` as soon as the DM has confirmed,
 * before the conclusion is through.
 */
interface KeepProps extends Pick<LoadedEncounterProps, 'open' | 'part' | 'onSaved'> {
  onStart: () => void
  onConclude: () => void
}

/** The steps that change the encounter where it is kept. */
function Keep({ open, part, onSaved, onStart, onConclude }: KeepProps) {
  const { isDirty, isBusy, saved } = open
  // A step answers false when it failed or the DM declined, and then the list isn't told.
  const run = async (step: () => Promise<boolean>) => {
    // What can't be read would stay as it was before, and count as saved.
    if (reportFault(part.current)) return
    if (await step()) onSaved()
  }
  // The shortcut doesn't pass through the button, so whether there is anything to save is asked
  // here again.
  const save = () => void (!isBusy && isDirty && run(open.save))
  // Sees the latest `save` and its state without the listener being put on anew at each render.
  const pressKey = useEffectEvent((event: KeyboardEvent) => {
    if (!isSaveChord(event)) return
    // Comes before the check in `save`, so the browser's own save dialog stays away even when
    // nothing has changed.
    event.preventDefault()
    save()
  })
  useEffect(() => {
    // Among many combatants, the button is far away from the field that was changed last.
    const encounter = part.current
    // On the article and not the window: the chord counts only while the focus is inside this
    // encounter, and a locked one has no `Keep` to listen.
    encounter?.addEventListener('keydown', pressKey)
    return () => encounter?.removeEventListener('keydown', pressKey)
  }, [part])
  const start = async () => {
    // A failed start leaves the tab and the focus as they are.
    if (!(await open.start())) return false
    onStart()
    // Waits a frame so that the battle tab can be drawn; before that, its turns may not be there
    // to take the focus. Focus that has meanwhile gone to some other control is left alone.
    requestAnimationFrame(() => {
      // The button goes, and whoever acts first comes next.
      if (document.activeElement?.matches('body, .encounter-keep *'))
        focusFirst([part.current?.querySelector<HTMLElement>('.battle-turns')])
      // From far down, too: the other buttons would only move up under the thumb.
      goOnFrom(part.current)
    })
    return true
  }
  const conclude = async () => {
    const label = 'Conclude & review loot'
    const body = 'Its loot is prepared for review. Nothing transfers yet.'
    // The question is asked inside `run`, so a field that can't be read is reported before the DM
    // has to confirm anything.
    await run(async () => {
      if (!(await askConfirm({ title: 'Conclude the encounter?', body, confirmLabel: label }))) return false
      onConclude()
      // The review begins at its top, however far down the fight was.
      requestAnimationFrame(() => goOnFrom(part.current))
      return open.conclude()
    })
  }
  return (
    <div className="encounter-keep">
      <QuietButton variant="secondary" isOff={isBusy || !isDirty} aria-keyshortcuts="Control+S Meta+S" onClick={save}>
        Save encounter
      </QuietButton>
      {saved?.status !== 'active' && (
        <QuietButton
          variant="ghost"
          isOff={isBusy || isDirty}
          aria-describedby="encounter-unsaved"
          onClick={() => void run(start)}
        >
          {saved?.status === 'review' ? 'Go on fighting' : 'Start encounter'}
        </QuietButton>
      )}
      {saved?.status !== 'review' && (
        <QuietButton
          variant="ghost"
          isOff={isBusy || missingToConclude(open).length > 0}
          aria-describedby="encounter-missing"
          onClick={() => void conclude()}
        >
          Conclude &amp; review loot
        </QuietButton>
      )}
    </div>
  )
}

/**
 * Stands outside `Keep` because it is needed on a locked encounter, too: there it drops changes
 * that can no longer be saved.
 */
function ReloadButton({ open: { isDirty, reload } }: { open: OpenEncounter }) {
  const ask = () => askConfirm({ title: 'Discard unsaved changes and reload?', tone: 'discard' })
  return (
    <Button
      variant="ghost"
      onClick={async () => {
        // With nothing unsaved it reloads at once; otherwise a refusal leaves the draft untouched.
        if (!isDirty || (await ask())) await reload()
      }}
    >
      Reload
    </Button>
  )
}
