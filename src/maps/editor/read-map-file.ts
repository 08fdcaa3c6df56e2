/*
 * Turns the file that the DM chose into a stored-media bundle, warnings and an `apply` function,
 * and changes no map itself. The file name's ending picks the way: a picture or film is imported
 * and compared with the last picture, while a Universal VTT file is parsed first and its embedded
 * picture is then imported like any other. `last` serves only for comparing and refusing; `apply`
 * takes whichever map it is given later, so edits made during the import survive. A refusal throws
 * before there is anything to apply.
 */
import { fromBase64 } from '#contract/base64.ts'
import { randomId } from '#contract/cryptography.ts'
import { type MapAssetBundle, mapMediaRef } from '#contract/maps/map-asset.ts'
import { must } from '#model/base/refusal.ts'
import { cutText } from '#model/base/text.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { type PicturePlace, wholePicture } from '#model/rules/maps/picture-place.ts'
import { needsProtectedPlayerView } from '#model/view/world/player-map-view.ts'
import { readTextFile } from '#platform/read-text-file.ts'
import { importMapMedia } from '../media/import-map-media.ts'
import { placeOfLastPicture } from './find-picture.ts'
import { withNewPicture } from './new-picture.ts'
import { readUniversalVtt } from './universal-vtt.ts'

interface MapFile {
  bundle: MapAssetBundle
  /** What the DM should look at before players see the map. */
  warnings: readonly string[]
  /** Where the map's last picture lies on this one, which shows more around it. */
  lastPicture?: PicturePlace | undefined
  /** The map with what the file brings. */
  apply: (map: MapRecord) => MapRecord
}

const universalVtt = /\.(?:uvtt|dd2vtt|df2vtt)$/i
/**
 * Counted in decimal megabytes, and only for Universal VTT files, whose whole text is read into
 * memory.
 */
const mostBytes = 30_000_000

/** Reads the picture, film or Universal VTT file that the DM chose for a map. */
export async function readMapFile(file: File, last: MapRecord): Promise<MapFile> {
  const { tokens = [] } = last
  // Looks at the map that `apply` receives, so a name typed during the import wins over the file's
  // name.
  const named = (map: MapRecord) => (map.name.trim() ? map : { ...map, name: titleOf(file.name) })
  if (!universalVtt.test(file.name)) {
    const bundle = await importMapMedia(file)
    // Three outcomes: `wholePicture` when nothing has to move or there was no last picture,
    // another place when the new picture shows more, and nothing when the last one wasn't found on
    // it.
    const place = last.image ? await placeOfLastPicture(last.image, bundle.manifest.preview) : wholePicture
    const lastPicture = place === wholePicture ? undefined : place
    const { links = [], placements = [] } = last.connected ?? {}
    const hasPlaces = [...last.markers, ...tokens, ...links, ...placements].length > 0
    // An unfound last picture matters only if something is placed on the map or hidden from
    // players; otherwise there is nothing to warn of.
    const isElsewhere = !place && (hasPlaces || needsProtectedPlayerView(mapTabletopSettings(last)))
    return {
      bundle,
      warnings: lastPicture ? [keptInPlace] : isElsewhere ? [perhapsElsewhere] : [],
      lastPicture,
      apply: (map) => withNewPicture(named(map), pictureOf(bundle), { lastPicture }),
    }
  }
  must(file.size <= mostBytes, 'Choose a Universal VTT file up to 30 MB.')
  const scene = readUniversalVtt(await readTextFile(file), randomId)
  must(tokens.length === 0, "Import this file as a new map to preserve the existing scene's tokens and grid.")
  const { mime, width, height } = scene
  const bundle = await importMapMedia(new File([await fromBase64(scene.image)], 'map', { type: mime }))
  const picture = bundle.manifest
  // Walls and lights are kept as shares of the grid's size, so a picture of another size would
  // shift them. 10 × 5 squares of 70 pixels need exactly 700 × 350.
  must(
    picture.width === width && picture.height === height,
    `Embedded image dimensions do not match the exported grid. Correct the export before importing. The image has ${picture.width} × ${picture.height} pixels, the grid ${width} × ${height}.`,
  )
  return { bundle, warnings: scene.warnings, apply: (map) => withNewPicture(named(map), pictureOf(bundle), { scene }) }
}

const keptInPlace =
  'This picture shows more around the last one. Fog, walls, lights, pins and tokens stay where they are on the map.'

const perhapsElsewhere =
  'The new picture doesn’t show all that the last one did, so fog, walls, pins and tokens may lie over other places. To look it over before players do, don’t share it yet.'

const pictureOf = ({ manifest }: MapAssetBundle) => ({ image: manifest.preview, media: mapMediaRef(manifest) })

/** "old_water.webp" is "Old water". */
function titleOf(fileName: string): string {
  const words = fileName.replace(/\.[^.]*$/, '').replace(/[\s_-]+/g, ' ')
  return cutText(
    words.trim().replace(/^./u, (letter) => letter.toUpperCase()),
    160,
  )
}
