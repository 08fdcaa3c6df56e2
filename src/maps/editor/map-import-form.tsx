/*
 * Runs the form that edits one map record, a stored one or a new one under a fresh id, and ends in
 * a `map-save` command. The draft lives in `useDraft`; a chosen file goes through the intake hook,
 * which is given the draft to work on, and `submit` uploads new artwork before it returns the
 * command. If the stored map changes during editing, base, draft and stored map are merged, and
 * fields that both sides changed are shown as a clash. `lastPicture` tells where the old picture
 * lies on the new one, and merging, saving and undoing all use it to carry positions across.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import { capitalized, countOf, joinNames } from '#model/base/text.ts'
import { askToRemove } from '#ledger/ask-to-remove.ts'
import { makeRoom, storedWorld } from '#ledger/encounters/make-room.ts'
import { reportFailure, runCommand, tellOutcome } from '#ledger/run.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { mapKinds, type MapRecord } from '#model/records/world/map-record.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { isAllFog } from '#model/rules/maps/fog.ts'
import { gridOnPicture } from '#model/rules/maps/geometry.ts'
import { effectiveMapType } from '#model/rules/maps/place-maps.ts'
import { pinnableRecords } from '#model/rules/maps/placed-records.ts'
import { mapOnNextPicture, type PicturePlace, placeBack } from '#model/rules/maps/picture-place.ts'
import { sameMap } from '#model/rules/maps/same-map.ts'
import { characterEyes } from '#model/rules/maps/sight.ts'
import { isPartySplit } from '#model/rules/party/party-groups.ts'
import { compareNames } from '#model/base/compare-names.ts'
import { uploadMapAsset } from '#rooms/map-assets.ts'
import { needsProtectedPlayerView } from '#model/view/world/player-map-view.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { locationChoices } from '#shell/location-options.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { assertSeatContext, captureSeatContext } from '#storage/device/room/seat-context.ts'
import { readCachedMapAsset } from '#storage/map-assets/kept-map-assets.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FileButton } from '#ui/controls/file-button.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useDroppedFile } from '#ui/use-dropped-file.ts'
import { wayToPlayers } from '../share-with-players.ts'
import { GridLines } from './grid-lines.tsx'
import { CombatGridSettings } from './combat-grid-settings.tsx'
import { mapFileTypes } from './map-file-types.ts'
import { mergedMap, type TakenFile, withoutFile } from './merged-map.ts'
import { useMapIntake } from './use-map-intake.ts'

/**
 * `map` supplies the id and the starting values. What a save is checked against is the record of
 * that id in `table`, which may have changed or be gone by then.
 */
interface MapImportFormProps {
  /** The map to edit; without one, a new map is brought in. */
  map?: MapRecord | undefined
  /** What the new one begins with. */
  file?: File | undefined
  table: CampaignTable
  /** Ends the editor; of a map that was saved it tells the id. */
  close: (savedId?: string) => void
}

/**
 * A new map is hidden from players and belongs to no location until the form says otherwise. It
 * serves both as the blank draft and as the start for a dropped file, under the same id.
 */
const newMap = (id: string): MapRecord => ({
  id,
  name: '',
  image: '',
  locationId: null,
  visible: false,
  anchors: [],
  markers: [],
})

/** What a clash is about, as the form calls it. All that isn't here came with the artwork. */
const fieldNames: Partial<Record<string, string>> = {
  name: 'name',
  type: 'category',
  propertyId: 'property link',
  grid: 'grid',
  locationId: 'location',
  visible: 'sharing',
  anchors: 'anchors',
}

/**
 * The set folds repeated words into one: clashes in `name`, `walls` and `fog` are told as just
 * name and artwork, since the last two have no entry of their own.
 */
const namesOf = (fields: readonly string[]) =>
  joinNames([...new Set(fields.map((field) => fieldNames[field] ?? 'artwork'))])

/** What a DM who shares a map may wonder about: nobody but them sees anything of it yet, or more do than they think. */
function whoSeesIt(table: CampaignTable, map: MapRecord): string | false {
  // The first case that holds wins, so the hint tells one thing at a time. Cases in which players
  // see nothing come before those in which they see more than expected.
  const settings = mapTabletopSettings(map)
  const { fog, vision, walls } = settings
  if (isAllFog(fog)) return 'Players will see only black until you reveal a part of the fog.'
  if (vision !== 'off' && characterEyes(table, map).length === 0)
    return 'Players will see only black until their characters stand on this map.'
  if (vision === 'off' && walls.length > 0) return 'Players see through walls while automatic vision is off.'
  if (isPartySplit(table)) return 'Players of every group can open it and read where it is.'
  // `false` means no hint. It is the answer when the settings need a protected player view,
  // because the sentence that players see all of the map would be wrong there.
  return !needsProtectedPlayerView(settings) && 'Players who open it see all of it.'
}

/** All that the DM says about a map: its picture, what it shows, where it belongs and who may open it. */
export function MapImportForm({ map, file, table, close }: MapImportFormProps) {
  // The map as the campaign has it at this render. It is undefined for a new map, but also for one
  // that was removed while the editor was open: saving then creates it again, and the form offers
  // neither removal nor undo.
  const stored = map && findById(readWorld(table.journal.world).maps, map.id)
  // Of a new map that an earlier page was saving, there may be two: the DM is told to look.
  const [id] = useState(() => map?.id ?? randomId())
  // Handed to the intake to set. While it is true the draft is held, files can't be chosen or
  // dropped, and `submit` refuses, so that a picture still being processed isn't saved.
  const [isBusy, setBusy] = useState(false)
  // The draft before and after the last file was taken in. `kept` subtracts the file with it.
  // Nothing on screen depends on it, so a ref is enough and a change to it causes no render.
  const taken = useRef<TakenFile>(undefined)
  // Undefined as long as no place of an earlier picture on the new one is known; positions are
  // then merged and saved unchanged.
  const [lastPicture, setLastPicture] = useState<PicturePlace>()
  // What comes to stand on the last picture meanwhile finds its place on the next one. Once saved, the map has that one.
  const joined = (base: MapRecord, mine: MapRecord, theirs: MapRecord, prefer?: 'mine' | 'theirs') => {
    // A version whose image differs from the draft's still has its positions on the earlier
    // picture, so it is moved before merging. One that already has the draft's image must stay as
    // it is, or it would be shifted a second time.
    const placed = (each: MapRecord) =>
      lastPicture && each.image !== mine.image ? mapOnNextPicture(each, lastPicture) : each
    // The draft itself is not moved, since its positions already belong to the picture that it
    // shows. Base and stored map are brought to it, so that a mere change of picture doesn't look
    // like an edit of every position.
    return mergedMap(placed(base), mine, placed(theirs), prefer)
  }
  // Drafts are kept under the map's id, while all new maps share the key `map/new`. That is why a
  // dropped file has to bring a start of its own in `begun`.
  const edit = useDraft<MapRecord>({
    form: `map/${map?.id ?? 'new'}`,
    subject: 'map',
    stored,
    blank: () => map ?? newMap(id),
    // A file that was dropped here doesn't join what an earlier page left of another map.
    begun: file && newMap(id),
    // The versions are base, draft and stored map, with an optional side to prefer. A preference
    // settles each conflict without recording a clash, so a map comes back. Without one, undefined
    // says that the two can't be joined unasked.
    merge(...versions) {
      const merged = joined(...versions)
      return merged.clashes.length === 0 ? merged.map : undefined
    },
    isSame: sameMap,
    // Where the last picture lies on another one is known to this page alone, so a map gets that anew.
    kept: (whole) => (map ? withoutFile(whole, taken.current) : whole),
    isHolding: isBusy,
  })
  const { draft, base, setDraft, change, isClashing } = edit
  const { glance, notes, status, error, choose, readLabels, hush, setStatus } = useMapIntake({
    draft,
    setDraft,
    table,
    isBusy,
    setBusy,
    setLastPicture,
    taken,
  })
  // A dropped file takes the same way as one from the file button, and is likewise turned away
  // while another is being processed.
  useDroppedFile(!isBusy, choose)
  // The effect event sees the current `file` and `choose` without being a dependency. The effect
  // below can so run on mount alone; if it followed `choose`, a new function on a later render
  // would take the same file in again.
  const begin = useEffectEvent(() => {
    if (file) choose(file)
  })
  useEffect(() => begin(), [])
  const market = readMarket(table.journal.market)
  // What is missing is refused before the upload, so an incomplete draft sends no file. The
  // command is returned only after the upload has succeeded; if that fails, there is no command to
  // run.
  const submit = async (): Promise<DeviceCommand> => {
    hush()
    must(!isBusy, 'Wait for the image to finish processing.')
    const { media } = mapTabletopSettings(draft)
    // Compared with the draft's base: if that has media `a`, a draft with `a` needs no file, while
    // one with `b` must find its file in the cache and upload it.
    const isOtherFile = media && media.id !== mapTabletopSettings(base).media?.id
    // Inside this function `file` is the new artwork out of this device's cache and hides the prop
    // of the same name. It is falsy when the artwork wasn't changed, and then nothing is uploaded.
    const file = isOtherFile && (await readCachedMapAsset(media.id))
    // A draft may have waited longer than its file.
    must(draft.image && (isOtherFile ? file : map), 'Choose a map image before saving. Your draft is retained.')
    const name = draft.name.trim()
    must(name, 'Enter a map name before saving.')
    // Puts the trimmed name into the form, too. The `draft` in this closure doesn't change with
    // it, so the command below has to set `name` itself.
    change({ name })
    // The progress text is cleared on success and on failure alike. `finally` passes a rejection
    // on, so a failed upload still stops the save.
    if (file) await uploadMapAsset(file, setStatus).finally(() => setStatus(''))
    // A map that was removed meanwhile is saved anew.
    return {
      kind: 'map-save',
      mapId: id,
      before: stored ? base : null,
      map: { ...draft, id, name, ...(draft.grid && { grid: gridOnPicture(draft.grid) }) },
      ...(stored && lastPicture && { lastPicture }),
    }
  }
  return (
    <div className="map-import">
      <h3 className="title">{map ? 'Edit map' : 'Import a map'}</h3>
      <WorldActionForm
        label="Save map"
        edit={edit}
        clash={
          stored &&
          isClashing &&
          `Changed elsewhere, too: ${namesOf(joined(base, draft, stored).clashes)}. Nothing was saved.`
        }
        submitDisabled={isBusy}
        submit={submit}
        onDone={(told) => {
          // A map that was stored before gets a way back; one that wasn't gets the next step
          // towards the players. The id is added because a draft can carry another one than this
          // form saves under.
          tellOutcome(told, 'Map saved.', {
            ...(stored && { undo: wayBack(stored, lastPicture) }),
            ...(!stored && { next: wayToPlayers({ ...draft, id }) }),
          })
          close(id)
        }}
      >
        <div className="map-import-parts">
          <div className="map-editor-fields">
            <Artwork
              draft={draft}
              picture={glance || draft.image}
              notes={notes}
              isBusy={isBusy}
              choose={choose}
              readLabels={readLabels}
            />
            {draft.anchors.length > 0 && (
              <ul className="map-entries">
                {draft.anchors.map((anchor) => (
                  <li key={anchor.locationId}>
                    <span>
                      {locationLabel(market, anchor.locationId)} · {Math.round(anchor.x * 100)}%,{' '}
                      {Math.round(anchor.y * 100)}%
                    </span>
                    <Button
                      variant="remove"
                      onClick={() =>
                        setDraft((latest) => ({
                          ...latest,
                          anchors: latest.anchors.filter(({ locationId }) => locationId !== anchor.locationId),
                        }))
                      }
                    >
                      Remove anchor
                    </Button>
                  </li>
                ))}
              </ul>
            )}
          </div>
          <div className="map-editor-fields">
            <TextField label="Map name" maxLength={160} aria-required {...edit.field('name')} />
            <SelectField
              label="Map category"
              options={mapKinds.map((kind) => ({ value: kind, label: capitalized(kind) }))}
              value={effectiveMapType(draft, table)}
              onChange={(type) => change({ type })}
            />
            <SelectField
              label="Linked property / ship"
              none="No property link"
              options={pinnableRecords(table, 'property').toSorted((a, b) => compareNames(a.name, b.name))}
              value={draft.propertyId}
              onChange={(propertyId) =>
                setDraft(({ propertyId: _, ...latest }) => ({ ...latest, ...(propertyId && { propertyId }) }))
              }
            />
            <CombatGridSettings map={draft} change={setDraft} />
            <SelectField
              label="Map location"
              none="World / campaign map"
              options={locationChoices(market)}
              value={draft.locationId}
              onChange={(value) => change({ locationId: value || null })}
            />
            <CheckboxRow
              label="Share this map image with players"
              hint={whoSeesIt(table, draft)}
              {...edit.tick('visible')}
            />
          </div>
        </div>
        <div className="map-import-news">
          <p role="status" className="small">
            {status}
          </p>
          <ErrorLine>{error}</ErrorLine>
        </div>
      </WorldActionForm>
      <div className="map-import-foot">
        <Button variant="outline" onClick={() => runWithContextGuard(() => close())}>
          Close editor
        </Button>
        {stored && <RemoveMap map={stored} />}
        {map && !stored && <p role="status">Map removed. “Save map” brings it back.</p>}
      </div>
    </div>
  )
}

interface ArtworkProps {
  draft: MapRecord
  /**
   * A passing glance from the intake if there is one, else the draft's own image. It can thus be
   * filled before the draft has an image.
   */
  picture: string
  notes: readonly string[]
  isBusy: boolean
  choose: (file: File) => void
  readLabels: () => void
}

/**
 * Holds no state of its own: a chosen file and the wish to read labels go up to the intake, while
 * draft, picture and notes come down from the form.
 */
function Artwork({ draft, picture, notes, isBusy, choose, readLabels }: ArtworkProps) {
  return (
    <>
      <div>
        <FileButton
          data-autofocus
          label="Map artwork or video"
          accept={mapFileTypes}
          disabled={isBusy}
          onChoose={choose}
        >
          {draft.image ? 'Choose other artwork' : 'Choose artwork or video'}
        </FileButton>
      </div>
      {notes.length > 0 && <ImportReview draft={draft} notes={notes} />}
      {picture && (
        <>
          <div className="map-import-picture">
            <img src={picture} alt="Imported map preview" />
            {draft.grid && <GridLines grid={draft.grid} />}
          </div>
          <Button variant="outline" className="place-self-start" disabled={isBusy} onClick={readLabels}>
            Read location labels
          </Button>
        </>
      )}
      <p className="small hint">
        PNG, JPEG, WebP, MP4 or WebM up to 20 MB, 8192 pixels per edge and 64 megapixels. Original detail is retained
        separately from optimized previews. Video starts paused. Protected video scenes use a still player view. Share
        only artwork you have permission to use.
      </p>
      <p className="small hint">
        Universal VTT files (.uvtt, .dd2vtt, .df2vtt) bring their grid, walls, doors and lights along.
      </p>
    </>
  )
}

/**
 * Counts what the draft holds now, so later edits show here as well. The notes serve as their own
 * list keys and therefore have to differ from each other.
 */
function ImportReview({ draft, notes }: { draft: MapRecord; notes: readonly string[] }) {
  const { walls, lights } = mapTabletopSettings(draft)
  // A draft without a grid is told as 0 × 0 cells.
  const { columns = 0, rows = 0 } = draft.grid ?? {}
  return (
    <section aria-label="Map import review" className="map-import-review">
      <h4 className="subheading">Review imported map before saving</h4>
      <p>
        {countOf(walls.length, 'wall')} / doors · {countOf(lights.length, 'light')} · {columns} × {rows} cells
      </p>
      <ul className="small">
        {notes.map((note) => (
          <li key={note}>{note}</li>
        ))}
      </ul>
    </section>
  )
}

/** A way back to the map as it was before it was saved. Whoever moves on it meanwhile stays where they are. */
function wayBack(before: MapRecord, lastPicture: PicturePlace | undefined): () => void {
  // Asked for when the way back is made, not when it is used. The undo so starts from the map as
  // it stood then, and later changes remain distinguishable from it.
  const saving = storedWorld()
  // The save in reverse: the saved map becomes `before`, the earlier one becomes `map`, and the
  // picture's place is turned round, so that positions return to the old picture.
  const takeBack = async () => {
    const saved = findById((await saving).maps, before.id)
    // Earlier tokens are dropped in favour of the saved map's. If only the name was changed, a
    // token at 0.2 in `before` and at 0.4 in the saved map stays at 0.4.
    const { tokens: _, ...last } = before
    await runCommand({
      kind: 'map-save',
      mapId: before.id,
      before: saved ?? null,
      // What is left out stays as it is, with the new picture.
      map: { ...last, tabletop: mapTabletopSettings(before), ...(saved?.tokens && { tokens: saved.tokens }) },
      ...(lastPicture && { lastPicture: placeBack(lastPicture) }),
    })
  }
  // The caller gets no promise to wait for, so a failing undo is left to `reportFailure`.
  return () => void reportFailure(takeBack)
}

function RemoveMap({ map }: { map: MapRecord }) {
  const { isBusy, error, notice, send } = useCommandForm({
    done: 'Map removed.',
    failed: 'The map could not be removed.',
  })
  const remove = async () => {
    // Captured before the first wait and checked after the last one ahead of the question. The
    // seat may change while the world is read or room is made, and the removal would then concern
    // another one.
    const begun = captureSeatContext()
    const { combat } = await storedWorld()
    // A fight holds on to the map where it is played, and to the one that it came from.
    if (combat?.mapId === map.id || combat?.returnMapId === map.id) await makeRoom(begun)
    assertSeatContext(begun)
    // A null `map` makes this save a removal. `before` is the record that the button was rendered
    // with.
    const removal = { kind: 'map-save', mapId: map.id, before: map, map: null } as const
    const question = {
      title: `Remove ${map.name}?`,
      named: { map: 1 },
      body: 'Its pins, tokens, walls and fog go with it.',
      alwaysAsks: true,
    }
    // The same object is asked about and sent, so the DM's answer covers exactly what is removed.
    // Without a yes nothing is sent.
    if (await askToRemove(removal, question)) await send(() => removal)
  }
  return (
    <>
      <Button variant="remove" disabled={isBusy} onClick={() => void reportFailure(remove)}>
        Remove map
      </Button>
      <FormMessages error={error} notice={notice} />
    </>
  )
}
