/*
 * Runs the two slow jobs of the map editor: taking in a chosen file and reading place names off
 * the picture. Both go through `run`, which keeps busy state, status and error in step and catches
 * failures, so its promise doesn't reject for failed work. Their results reach the draft through
 * updater functions, because the draft seen at the start may be old by the end. `taken` remembers
 * the map before and after the last file, so that another file can replace it.
 */
import { type Dispatch, type RefObject, type SetStateAction, useState } from 'react'
import { mapAssetBlob } from '#contract/maps/map-asset.ts'
import { failureText } from '#platform/failure-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import type { PicturePlace } from '#model/rules/maps/picture-place.ts'
import { loadMapAsset } from '#rooms/map-assets.ts'
import { cacheMapAsset } from '#storage/map-assets/kept-map-assets.ts'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import { matchMapLabelsToLocations } from './match-labels.ts'
import { type TakenFile, withOtherFile } from './merged-map.ts'
import { readMapFile } from './read-map-file.ts'

interface MapIntake {
  draft: MapRecord
  setDraft: Dispatch<SetStateAction<MapRecord>>
  table: CampaignTable
  isBusy: boolean
  setBusy: (isBusy: boolean) => void
  setLastPicture: (place: PicturePlace | undefined) => void
  taken: RefObject<TakenFile | undefined>
}

/**
 * What a map's draft takes from its picture. That lasts a while, and the DM writes on meanwhile: only the latest draft
 * is changed.
 */
export function useMapIntake({ draft, setDraft, table, isBusy, setBusy, setLastPicture, taken }: MapIntake) {
  const [glance, setGlance] = useState('')
  const [notes, setNotes] = useState<readonly string[]>([])
  const [status, setStatus] = useState('')
  const [error, setError] = useState('')

  const keepFocus = useKeptFocus(isBusy)

  // `work` returns the closing status. On failure the status is cleared, so that a message of
  // success or progress never stands beside the error.
  const run = async (begun: string, work: () => Promise<string>, failed: string) => {
    keepFocus()
    setBusy(true)
    setError('')
    setStatus(begun)
    try {
      setStatus(await work())
    } catch (fault) {
      setStatus('')
      setError(failureText(fault, failed))
    } finally {
      setBusy(false)
    }
  }

  /** Makes room for what comes of saving. */
  const hush = () => {
    setStatus('')
    setError('')
  }

  const choose = (file: File) => {
    // It stands there at once: coming once it is prepared, it would push away the field that somebody writes in by then.
    const address = file.type.startsWith('image/') ? URL.createObjectURL(file) : ''
    setGlance(address)
    void run(
      'Preparing map image… You can fill in the map details while you wait.',
      async () => {
        setNotes([])
        // A second file is compared with the map as it was before the first one, not with the
        // draft that the first one changed.
        const { bundle, warnings, lastPicture, apply } = await readMapFile(file, taken.current?.before ?? draft)
        // Comes before the draft changes: if storing fails, the draft doesn't point to a file that
        // isn't kept.
        await cacheMapAsset(bundle)
        setNotes(warnings)
        setLastPicture(lastPicture)
        // Read outside the updater, which sets `taken.current` itself. React may run an updater
        // twice, and the second run must start from the same earlier file.
        const last = taken.current
        setDraft((latest) => {
          taken.current = withOtherFile(latest, apply, last)
          return taken.current.after
        })
        return 'Map image ready. Review the details, then save the map.'
      },
      'Map import failed.',
    ).finally(() => {
      // Runs after success and failure alike. The address is given back only once the glance is
      // told to go; giving back the empty one has no effect.
      setGlance('')
      URL.revokeObjectURL(address)
    })
  }

  /** The picture at its full size. Of a film there is only a small one. */
  const fullPicture = async (): Promise<string> => {
    // Without a media entry, too, the draft's own image has to do.
    const { media } = mapTabletopSettings(draft)
    if (!media?.mime.startsWith('image/')) return draft.image
    return URL.createObjectURL(await mapAssetBlob(await loadMapAsset(draft.id, media)))
  }

  const readLabels = () =>
    void run(
      'Reading location labels… You can continue editing the map details.',
      async () => {
        // Loaded only when somebody asks for labels, so the editor opens without the code for
        // reading text.
        const { readMapText } = await import('./read-map-text.ts')
        const address = await fullPicture()
        try {
          const { lines, ...size } = await readMapText(address, setStatus)
          const found = matchMapLabelsToLocations(lines, size, table)
          setDraft((latest) => {
            // Built from the latest draft, so a location that the DM linked meanwhile keeps its
            // place and isn't linked twice.
            const known = new Set(latest.anchors.map(({ locationId }) => locationId))
            return {
              ...latest,
              anchors: [...latest.anchors, ...found.filter(({ locationId }) => !known.has(locationId))],
            }
          })
          // Counts all matches, including locations that were linked before and gain no new
          // anchor.
          if (found.length === 0) return 'No location labels matched. Link locations manually.'
          return `${countOf(found.length, 'unique location label')} matched. Review their positions before saving; ambiguous or unreadable labels can be linked manually.`
        } finally {
          // The address may be the draft's own image instead of an object URL; giving that back
          // does nothing.
          URL.revokeObjectURL(address)
        }
      },
      'Recognition failed. Link locations manually.',
    )

  return { glance, notes, status, error, choose, readLabels, hush, setStatus }
}
