import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { campaign, purse } from '#model/testing/campaign.ts'

/** A sheet of paper, three by two. */
export const white =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAFoAAAA8AQAAAADOfpDoAAAAE0lEQVR42mP4jwQYRjmjnJHLAQDaKM1PDQPNTgAAAABJRU5ErkJggg=='

const wall = (id: string, from: number, to: number, kind = 'wall') => ({
  id,
  kind,
  a: { x: 0.5, y: from },
  b: { x: 0.5, y: to },
})

/** A character's token, in the fourth column. */
export const hero = (id: string, label: string, row: number) => ({
  id,
  label,
  kind: 'character',
  entityId: id,
  column: 3,
  row,
  visibility: 'party',
})

/** Two rooms with a door between them. One character stands before it, and another one in a corner of the same room. */
const rooms = mapRecordSchema.parse({
  id: 'rooms',
  name: 'Two rooms',
  image: white,
  locationId: null,
  visible: true,
  anchors: [],
  markers: [],
  grid: { columns: 12, rows: 8, feetPerTile: 5, diagonal: 'equal', x: 0, y: 0, width: 1, height: 1 },
  tokens: [hero('ada', 'Ada', 4), hero('bo', 'Bo', 0)],
  tabletop: {
    vision: 'individual',
    walls: [wall('north', 0, 0.4), wall('door', 0.4, 0.7, 'door'), wall('south', 0.7, 1)],
  },
})

export const twoRooms = campaign({
  purses: [purse({ id: 'ada', name: 'Ada', sheet: blankCharacterSheet() }), purse({ id: 'bo', name: 'Bo' })],
  journal: { world: { ...readWorld(undefined), maps: [rooms] } },
})

/** Which places a player sees, as soon as there is a picture: in the first room, and in the other one before the door and in a corner. Runs in the page. */
export async function seenPlaces(): Promise<boolean[] | undefined> {
  const picture = document.querySelector<HTMLImageElement>('.map-art img[src^="blob:"]')
  if (!picture) return undefined
  await picture.decode()
  const brush = new OffscreenCanvas(90, 60).getContext('2d')
  brush?.drawImage(picture, 0, 0, 90, 60)
  const isSeen = (x: number, y: number) => brush?.getImageData(x, y, 1, 1).data[3] === 255
  return [isSeen(30, 5), isSeen(60, 33), isSeen(60, 52)]
}
