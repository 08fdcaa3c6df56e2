/*
 * Shows the encounters of one place as a list and the one in hand in an editor beside it. The
 * address, the DM's choice of place and the loaded list together decide which place and which
 * encounter are shown. Creating, importing, duplicating and bringing in all go through one path,
 * which saves the encounter, reloads the list and navigates to the new id. Removal hides the
 * editor first and restores it if anything fails.
 */
import { useNavigate } from '@tanstack/react-router'
import { Shield } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { clsx } from 'clsx'
import { givenEncounterId } from '#contract/encounters/encounter-id.ts'
import { copyName } from '#ledger/duplicates.ts'
import { createEncounter } from '#ledger/encounters/create-encounter.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { campaignOfEncounter } from '#ledger/encounters/encounter-keeper.ts'
import type { OpenEncounter } from '#ledger/encounters/use-open-encounter.ts'
import { failureText } from '#platform/failure-text.ts'
import { getWholeTable } from '#ledger/snapshot.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { freeName } from '#model/base/tell-apart.ts'
import { type Encounter, newEncounter } from '#model/records/encounters/encounter.ts'
import { planForParty } from '#model/rules/encounters/party-plan.ts'
import { withoutTableLoot } from '#model/rules/encounters/change-encounter.ts'
import { askConfirm, type SaveCopy } from '#platform/dialogs.ts'
import { onePress } from '#platform/one-press.ts'
import { readJsonFile } from '#platform/read-json-file.ts'
import { campaignsToldApart } from '#rooms/campaigns-told-apart.ts'
import { idsAtHome } from '#rooms/client/share-encounters.ts'
import { useAction } from '#shell/use-action.ts'
import { takeOffMap } from '#tabletop/encounter/encounter-transition.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { FileButton } from '#ui/controls/file-button.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { EncounterEditor } from './encounter-editor.tsx'
import {
  checkEncounterFileSize,
  encounterCopy,
  encounterFromFile,
  notAnEncounter,
  withoutGone,
  withOwnCreatures,
} from './encounter-file.ts'
import { SavedEncounters } from './saved-encounters.tsx'
import { useBroughtIn, useEncounterList } from './use-encounter-list.ts'
import { type EncountersAddress, useShownEncounter } from './use-shown-encounter.ts'
import '#shell/frame/feature-header.css'
import './workspace.css'

/** What is told of the places that are no shared campaign. */
const placeHints: Partial<Record<string, string>> = {
  device: 'Saved in your owned device campaign. Build offline here, or import an exported encounter.',
  personal: 'Saved to your account. Export a draft to import it into the app or a DM campaign.',
}

interface EncounterWorkspaceProps {
  address: EncountersAddress
  /** The combatant whom somebody wants to see. */
  soughtId?: string | undefined
  /** Whoever is the DM here also has the encounters of this device's campaign. */
  allowsDevice: boolean
}

/** The encounters that are kept, and beside them the one in hand. */
export function EncounterWorkspace({ address, soughtId, allowsDevice }: EncounterWorkspaceProps) {
  const { list, isOffline, error: listError, reload } = useEncounterList(allowsDevice)
  const { joined, code: roomCode } = useRoomLink()
  // The map leads from an encounter's id on the device to its id in the room. Those in `left` are
  // offered for bringing in.
  const { left, ids } = useBroughtIn(list, roomCode)
  const [chosenPlace, setPlace] = useState<string>()
  /** A fight that is open when its campaign becomes a shared one goes on there. */
  const inRoom = (id: string | undefined) => ids.get(id ?? '') ?? id
  // The place of the addressed encounter, looked up after its id was translated, so an old device
  // id in the address finds the one in the room.
  const addressed = list?.encounters.find(({ id }) => id === inRoom(address.encounter))?.code
  const isListed = (place: string | undefined) => list?.campaigns.some((one) => one.code === place) ?? false
  const isHere = (place: { code: string }) => place.code === 'device' || place.code === roomCode
  const usual = allowsDevice ? 'device' : 'personal'
  // The first candidate that the list knows wins: an addressed encounter outranks the chosen
  // place, that one the address's storage, and that one the joined room. Until the list is loaded
  // nothing is listed, and the usual place stands in.
  const code = [addressed, chosenPlace, address.storage, roomCode].find(isListed) ?? usual
  // Hides an encounter while its removal is under way, although the list still has it.
  const [removedId, setRemovedId] = useState<string>()
  const usualId = inRoom(useShownEncounter(list?.encounters, code, address, list?.changedIds))
  /** Another place was chosen, or the encounter in hand is gone: the next one is the DM's choice. */
  const [isBare, setBare] = useState(false)
  const isAddressed = Boolean(address.encounter || address.resume || address.review)
  // An address that names an encounter, or asks to resume or review, outweighs the bare state.
  // Nothing outweighs a removal.
  const shownId = usualId === removedId || (isBare && !isAddressed) ? undefined : usualId
  const { isBusy, fault: error, setFault: setError, carryOut } = useAction()
  const editor = useRef<OpenEncounter>(null)
  const navigate = useNavigate()
  // Neither the joined room nor one of the two places with a hint: another campaign, whose name
  // the editor is then told.
  const isElsewhere = code !== roomCode && !(code in placeHints)
  const elsewhere = isElsewhere ? findById(campaignsToldApart(list?.campaigns ?? []), code) : undefined
  // The first other place that has any encounters, so an empty list can point there.
  const another = list?.campaigns.find(
    (place) => place.code !== code && list.encounters.some((row) => row.code === place.code),
  )
  // False while the list is loading and for a closed campaign. The buttons that create or import
  // depend on it.
  const isOpenPlace = list?.campaigns.some((place) => place.code === code && !place.closed) ?? false

  // Makes an encounter the one in hand, or none if the id is undefined. Resume and review leave
  // the address, or they would go on steering the choice. With `replace`, no step is added to the
  // browser's history.
  const show = async (encounter: string | undefined, replace = false) => {
    setBare(encounter === undefined)
    const search = (now: object) => ({ ...now, encounter, resume: undefined, review: undefined })
    await navigate({ to: '.', search, ignoreBlocker: true, resetScroll: false, replace })
    // On a phone the list folds, and the pressed row with it.
    if (document.activeElement === document.body) document.getElementById('encounter')?.focus()
  }
  // The encounter must leave the address as well: its own place would otherwise outrank the one
  // just chosen.
  const goTo = async (place: string) => {
    setPlace(place)
    await show(undefined)
  }
  /** The room has ended here, in whichever window: what was open goes on with what isn't saved yet, which came home. */
  const goHome = useEffectEvent(async (left: string) => {
    // The room's id means nothing at home, so it is exchanged for the one the encounter has there.
    // Without a counterpart the screen stays as it is.
    const ownId = shownId && (await idsAtHome(left, [shownId])).get(shownId)
    if (ownId) await show(ownId, true)
  })
  // Remembers the room of the previous run, since the effect only sees the present one. Going from
  // a room to none leads home; going from one room straight to another does not.
  const lastRoom = useRef(roomCode)
  useEffect(() => {
    const left = lastRoom.current
    lastRoom.current = roomCode
    if (left && !roomCode) void goHome(left)
  }, [roomCode])
  const run = (step: () => Promise<void>) => carryOut(() => onePress(step))
  // The common path of everything that makes an encounter. `createIt` saves it and returns its id.
  // A second call while an action is busy does nothing.
  const add = async (createIt: () => Promise<string>) => {
    if (isBusy) return
    await run(async () => {
      const id = await createIt()
      // Until the list has it, nothing else tells where it is.
      setPlace(code)
      // Asked for before navigating, since the new id tells its place only once the list has it.
      reload()
      await show(id)
      document.getElementById('encounter')?.focus()
    })
  }
  /** Whoever only counts hit points never sees the field for its name. */
  const blank = () => {
    // A plan for the party needs the table that is open here, so only the device's campaign and
    // the joined room get one. Elsewhere the encounter starts plain.
    const made = newEncounter(isHere({ code }) ? planForParty(getWholeTable()) : {})
    // Names are compared across all listed places here, while an import looks only at its own
    // place.
    return { ...made, name: freeName(made.name, list?.encounters ?? []) }
  }
  /** Whatever an encounter is made of may have known other people. */
  const present = (body: Encounter) => withoutGone(body, campaignOfEncounter({ code }))
  // Clears recipients and characters that the target campaign doesn't have, then creates.
  // withOwnCreatures goes along as the step that gives creatures new ids.
  const create = (encounter = blank()) => add(() => createEncounter(code, present(encounter), withOwnCreatures))
  // Takes an encounter from the device into the present place. Its new id is derived from the
  // device id instead of being drawn afresh, and its creatures keep theirs, as withOwnCreatures
  // isn't applied. Loot that tables gave stays behind.
  const bringIn = (deviceId: string) =>
    add(async () => {
      const { body } = await encounterRequest('encounters/detail', { id: deviceId })
      const request = { code, id: givenEncounterId(deviceId), encounter: present(withoutTableLoot(body)) }
      return (await encounterRequest('encounters/create', request)).id
    })
  // Confirms first, then works in a fixed order: reload a dirty editor, hide it, take the
  // encounter off the map, and only then remove the record. A refusal at the question leaves
  // everything untouched.
  const remove = async (id: string, name: string, copy: SaveCopy) => {
    const body =
      'It goes with its rolls, its receipt and its creatures on maps. What it gave stays with those who received it.'
    const title = `Delete “${name}”?`
    if (isBusy || !(await askConfirm({ title, body, tone: 'danger', copy, confirmLabel: 'Delete encounter' }))) return
    await run(async () => {
      // What was typed is kept on the device, and would stay there for ever.
      if (editor.current?.isDirty) await editor.current.reload()
      // Its editor goes first, or it would ask for what isn't there any more.
      setRemovedId(id)
      try {
        // Returns the way back: if the record can't be removed, the creatures are put on the map
        // again. Should that fail too, its error is swallowed so that the DM reads why the removal
        // failed.
        const putBack = await takeOffMap(id)
        await encounterRequest('encounters/remove', { id }).catch(async (failure: unknown) => {
          await putBack().catch(() => undefined)
          throw failure
        })
      } catch (failure) {
        // The encounter still exists, so its editor may show again.
        setRemovedId(undefined)
        throw failure
      }
      reload()
      // Leaves the place bare, so that no other encounter opens by itself after a removal.
      await show(undefined)
    })
  }
  const importFile = async (file: File) => {
    try {
      // Comes before reading, so a file that is too large is never parsed.
      checkEncounterFileSize(file.size)
      const encounter = encounterFromFile(await readJsonFile(file, notAnEncounter))
      // It may be a later version of one that is here.
      const name = freeName(encounter.name, list?.encounters.filter((row) => row.code === code) ?? [])
      await create({ ...encounter, name })
    } catch (failure) {
      // A file that is too large, unreadable or no valid encounter ends up here and is told in the
      // line above the list.
      setError(failureText(failure, 'This file can’t be read.'))
    }
  }

  // The editor is keyed by the shown id: another encounter gets a fresh one, and nothing typed for
  // the last is carried over. Without a shown id the invitation to build one appears, but only
  // once the list is loaded.
  return (
    <div className={clsx('encounters', shownId && 'is-open')}>
      <section className="encounters-shelf" aria-labelledby="encounters-title">
        <header className="encounters-head">
          <div>
            <p className="caps hint">Combat</p>
            <h1 id="encounters-title" className="heading">
              Encounters
            </h1>
          </div>
          <Badge>
            <Shield className="ico" aria-hidden /> DM only
          </Badge>
          <p className="small hint">Prepare the opposition. Run the battle. Review the spoils.</p>
        </header>
        <ErrorLine>{error || listError}</ErrorLine>
        {isOffline && (
          <p role="status" className="small">
            Online encounters are unavailable right now
            {list?.campaigns.some(isHere) &&
              list.campaigns.every(isHere) &&
              '; showing encounters saved on this device'}
            .
          </p>
        )}
        {!list && !listError && <p role="status">Loading encounters…</p>}
        {/* Without a line, nobody knows what an account has. */}
        {list && (list.campaigns.length > 0 || !isOffline) && (
          <>
            <div className="encounters-tools">
              <SelectField
                label="Save in"
                options={list.campaigns.map((place) => ({
                  value: place.code,
                  label: `${place.name}${place.closed ? ' · closed' : ''}${!(place.code in placeHints) ? ` · ${place.code}` : ''}`,
                }))}
                value={code}
                onChange={goTo}
              />
              <Button variant="secondary" disabled={!isOpenPlace} onClick={() => void create()}>
                <FantasyIcon ui="Encounters" size={20} className="fantasy-icon--plain" /> New encounter
              </Button>
              <FileButton
                label="Import encounter JSON"
                accept=".json,application/json"
                variant="ghost"
                disabled={!isOpenPlace}
                onChoose={(file) => void importFile(file)}
              >
                Import encounter JSON
              </FileButton>
            </div>
            <SavedEncounters
              encounters={list.encounters.filter((row) => row.code === code && !ids.has(row.id))}
              onDevice={joined && code === roomCode && isOpenPlace ? left : []}
              onBringIn={bringIn}
              another={another}
              onGoTo={goTo}
              shownId={shownId}
              hint={
                list.campaigns.length === 0
                  ? 'Sign in to load your account drafts.'
                  : (placeHints[code] ?? 'Saved to this multiplayer DM campaign.')
              }
              onChoose={async (id) => {
                // Pressing the row in hand does nothing; navigating would strip resume and review
                // from the address.
                if (id !== shownId) await show(id)
              }}
            />
          </>
        )}
      </section>
      {shownId ? (
        <EncounterEditor
          key={shownId}
          ref={editor}
          id={shownId}
          elsewhere={elsewhere?.name}
          showsLoot={address.review === '1'}
          isAddressed={isAddressed}
          soughtId={soughtId}
          onSaved={reload}
          onRemove={(name, copy) => void remove(shownId, name, copy)}
          onPutBack={(body) => void create(withoutTableLoot(body))}
          onDuplicate={(body) => {
            // Names from every place count as taken. The copy is rested by encounterCopy and then
            // gets creatures of its own from `create`.
            const taken = list?.encounters.map(({ name }) => name)
            void create(encounterCopy(body, copyName(body.name, 120, taken)))
          }}
        />
      ) : (
        list && (
          <EmptyState
            className="encounters-empty"
            icon={<FantasyIcon ui="Encounters" size={48} className="fantasy-icon--plain" />}
            title="Set the scene"
            body="Create an encounter, choose enemies from the index or generator, and attach loot before play. Physical dice and manually entered results are always available to the DM."
            action={
              <Button disabled={!isOpenPlace} onClick={() => void create()}>
                Build an encounter
              </Button>
            }
          />
        )
      )}
    </div>
  )
}
