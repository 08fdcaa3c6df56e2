/*
 * Lets zones be edited as one draft and saved by one command. `ZonesForm` keeps the written zones
 * in `useDraft` and lays them over the campaign with `withDraftZones`; the list and the detail
 * read that overlay, so they show places as they would be after saving. A change from the detail
 * comes back as a `ZoneChange`, whose zones go into the draft and whose key becomes the chosen
 * place. Nothing reaches the campaign until the `zone-save` command is sent.
 */
import { clsx } from 'clsx'
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { must } from '#model/base/refusal.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { SplitRule } from '#model/records/party/split-rule.ts'
import type { Zone } from '#model/records/party/zone.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { canonicalPlaceKey, enclosingPlaceKey, placeKeyName, type Places } from '#model/rules/world/place-keys.ts'
import { zonesFingerprint } from '#model/rules/world/place-travel.ts'
import { compareNames } from '#model/base/compare-names.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ZoneDetail } from './zone-detail.tsx'
import { placesOfMapsAndZones, withDraftZones, type ZoneChange } from './zone-draft.ts'
import { placeLine } from './zone-words.ts'
import './zones.css'

interface ZonesDialogProps {
  table: CampaignTable
  open: boolean
  onOpenChange: (open: boolean) => void
  /** The place that the map in view shows. */
  initialZone: string
}

/** Which maps and locations count as one place, and how one leaves it. Closing it drops what wasn't saved. */
export function ZonesDialog({ open, onOpenChange, ...rest }: ZonesDialogProps) {
  return (
    <ThemedDialog open={open} onOpenChange={onOpenChange} title="Zones" closeLabel="Close zones">
      <ZonesForm {...rest} close={() => onOpenChange(false)} />
    </ThemedDialog>
  )
}

interface ZonesFormProps extends Pick<ZonesDialogProps, 'table' | 'initialZone'> {
  close: () => void
}

/**
 * What the draft keeps and the command carries. `zones` is the whole list, not the difference from
 * what is stored.
 */
interface WrittenZones {
  zones: readonly Zone[]
  splitRule: SplitRule | null
  before: string
}

function ZonesForm({ table, initialZone, close }: ZonesFormProps) {
  const { zones: stored = [], splitRule = null } = readWorld(table.journal.world)
  // What others change meanwhile isn't overwritten unseen: `before` tells which zones the draft goes with.
  const edit = useDraft<WrittenZones>({
    form: 'zones',
    subject: 'zones',
    stored: { zones: stored, splitRule, before: zonesFingerprint(table) },
  })
  const { zones } = edit.draft
  // Built again only when the table or the written zones change, since it reads the world and
  // freezes a new one.
  const draft = useMemo(() => withDraftZones(table, zones), [table, zones])
  const places = placesOfMapsAndZones(draft)
  const [chosen, setChosen] = useState(initialZone)
  // The zone added last in this dialog; its detail is told that it is new.
  const [newKey, setNewKey] = useState('')
  const parts = useRef<HTMLDivElement>(null)
  const choose = (next: string) => {
    setChosen(next)
    // What is told of another place begins at its name.
    parts.current?.closest('.modal-body')?.scrollTo({ top: 0 })
  }
  // The chosen key can go out of use while one edits, for instance when a map joins a zone, so it
  // is resolved against the draft at each render.
  const current = canonicalPlaceKey(draft, chosen)
  // If the chosen place is gone, the first one that isn't a lone map takes over, then whatever
  // comes first. Without maps and zones the key is undefined and no detail is shown.
  const key = places.includes(current) ? current : (places.find((each) => !isLoneMap(each)) ?? places[0])
  const { isBusy, error, notice, send } = useCommandForm({
    done: '',
    failed: 'Zones could not be saved. Your draft is retained.',
  })
  // The key has to follow the zones: the first change to `loc:town` turns it into `zone:` with a
  // new id, and the detail must stay on that same place.
  const change = (next: ZoneChange) => {
    edit.change({ zones: next.zones })
    setChosen(next.key)
  }
  // Unlike `changeZone`, this starts a zone from nothing, without maps, locations or a place it
  // derives from.
  const addZone = () => {
    const id = randomId()
    const settings = { travel: 'free' as const }
    const zone: Zone = { id, name: 'New zone', kind: 'custom', mapIds: [], locationIds: [], settings }
    edit.change({ zones: [...zones, zone] })
    setNewKey(`zone:${id}`)
    choose(`zone:${id}`)
  }
  // Made when the form is sent. Blank names are allowed while typing and refused here; an empty
  // list of zones passes, so the last zone can be removed too.
  const command = () => {
    must(
      zones.every(({ name }) => name.trim()),
      'Give every zone a name.',
    )
    // `splitRule` and `before` come along from the draft. `before` must be the fingerprint the
    // draft was written against, as one taken now would hide what others changed meanwhile.
    return { kind: 'zone-save' as const, ...edit.draft, zones: [...zones] }
  }
  // The draft is settled before the dialog closes, so that saved zones aren't offered again as
  // something written earlier.
  const saved = () => {
    edit.settle()
    close()
  }
  return (
    <>
      <p className="small hint">
        Maps in one zone count as the same place: moving between them never splits the party. Leaving for an adjacent
        zone follows your split rule; coming back merges them.
      </p>
      <div ref={parts} className="zones">
        <div className="zones-places">
          <ZoneList draft={draft} places={places} current={key} choose={choose} />
          <Button variant="outline" onClick={addZone}>
            New zone
          </Button>
        </div>
        {key !== undefined && (
          <ZoneDetail
            isNew={key === newKey}
            table={table}
            draft={draft}
            places={places}
            place={key}
            onChange={change}
          />
        )}
      </div>
      <DialogFoot>
        <DraftNotice of={edit} />
        <FormMessages error={error} notice={notice} />
        <p className="small hint zones-foot">All of it is saved together.</p>
        <Button
          variant="secondary"
          onClick={() => {
            // Cancelling throws the written zones away; closing alone wouldn't tell the draft so.
            edit.discard()
            close()
          }}
        >
          Cancel
        </Button>
        <Button disabled={isBusy || edit.isClashing} onClick={() => void send(command, saved)}>
          Save zone
        </Button>
      </DialogFoot>
    </>
  )
}

/** A map that belongs to no other place. */
const isLoneMap = (key: string) => key.startsWith('map:')

interface ZoneListProps {
  draft: Places
  places: readonly string[]
  current: string | undefined
  choose: (key: string) => void
}

/**
 * A listbox of the zones and locations. Lone maps are counted below it instead of listed, though
 * one of them can still be the current place.
 */
function ZoneList({ draft, places, current, choose }: ZoneListProps) {
  // Places that lie in no other come first, then the enclosed ones, both by name: `false` counts
  // as 0 and `true` as 1, and names decide where the difference is 0.
  const listed = places
    .filter((key) => !isLoneMap(key))
    .map((key) => ({ key, name: placeKeyName(draft, key), isInside: enclosingPlaceKey(draft, key) !== undefined }))
    .toSorted((a, b) => Number(a.isInside) - Number(b.isInside) || compareNames(a.name, b.name))
  const lone = places.length - listed.length
  // The one option that Tab reaches. If the current place is a lone map, no option is selected,
  // and the first one has to take this part or the keyboard couldn't enter the list.
  const stop = listed.some(({ key }) => key === current) ? current : listed[0]?.key
  const list = useRef<HTMLDivElement>(null)
  // Brings the selected option into view when the current place changes, also when that came from
  // outside the list. For a lone map there is no such option, and the list stays where it is.
  useEffect(() => {
    const option = list.current?.querySelector<HTMLElement>('[aria-selected="true"]')
    if (option) list.current?.scrollTo({ left: option.offsetLeft - 16, top: option.offsetTop - 112 })
  }, [current])
  const walk = (event: KeyboardEvent<HTMLElement>) => {
    const from = listed.findIndex(({ key }) => key === stop)
    // Steps don't wrap: from the last of 4 options, ArrowDown gives 4, where nothing is listed,
    // and ArrowUp from the first gives -1.
    const targets: Partial<Record<string, number>> = {
      ArrowDown: from + 1,
      ArrowRight: from + 1,
      ArrowUp: from - 1,
      ArrowLeft: from - 1,
      Home: 0,
      End: listed.length - 1,
    }
    // Other keys give -1 too, and return before `preventDefault`, so Tab and Enter keep their
    // usual effect.
    const target = targets[event.key] ?? -1
    const next = listed[target]
    if (!next) return
    event.preventDefault()
    choose(next.key)
    // The options are the list's direct children in the order of `listed`, so the index fits both.
    // An element put between them would shift the focus to the wrong option.
    const option = event.currentTarget.children[target]
    if (option instanceof HTMLElement) option.focus()
  }
  return (
    <>
      {/* oxlint-disable-next-line jsx-a11y/interactive-supports-focus -- its options have the focus */}
      <div ref={list} role="listbox" aria-label="Zones" className="zones-list" onKeyDown={walk}>
        {listed.map(({ key, name, isInside }) => (
          <button
            key={key}
            type="button"
            role="option"
            aria-selected={key === current}
            tabIndex={key === stop ? 0 : -1}
            className={clsx('zone-option', isInside && 'is-inside')}
            onClick={() => choose(key)}
          >
            <span className="name">{name}</span>
            <small>{placeLine(draft, key)}</small>
          </button>
        ))}
      </div>
      {lone > 0 && (
        <p className="small hint zones-lone">
          <strong>Unzoned maps</strong> {countOf(lone, 'map')}: each counts as its own place
        </p>
      )}
    </>
  )
}
