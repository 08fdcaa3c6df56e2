/*
 * Adds maps to a campaign, with some parts open to players and others holding the secret text or
 * differing between the two campaigns. The steps meet in the world's list of maps: the city's map,
 * m1, must be in it before it can be connected, so hiddenMaps has to run before hiddenConnections.
 * Tokens, connections and tabletop settings start as plain objects and get their types by being
 * parsed, while the map records around them are typed directly.
 */
import { mapConnectionsSchema } from '../../records/world/connected-map.ts'
import { mapGridSchema } from '../../records/world/map-grid.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { type MapToken, mapTokenSchema } from '../../records/world/map-token.ts'
import { tabletopSettingsSchema } from '../../records/world/tabletop-settings.ts'
import type { Secret, Truth } from './secret.ts'

/**
 * The base that the maps here are spread from. The copies are shallow: a list that isn't replaced,
 * such as the anchors of m1 and m2, is one and the same array, so it mustn't be changed in place.
 */
const map: MapRecord = {
  id: 'm1',
  name: 'City',
  image: '/art/city.webp',
  locationId: 'city',
  visible: true,
  anchors: [],
  markers: [],
  grid: mapGridSchema.parse({ columns: 9, rows: 9 }),
}

/**
 * The fields come last and win, so a caller can replace the kind, the row or the visibility.
 * Without a label of its own, a token shows its id.
 */
const token = (id: string, column: number, fields: object): MapToken =>
  mapTokenSchema.parse({ id, label: id, kind: 'other', column, row: 1, visibility: 'party', ...fields })

const hero = (entityId: string, column: number, fields: object = {}) =>
  token(`${entityId}-token`, column, { kind: 'character', entityId, ...fields })

/**
 * Given to the innkeeper's token in one campaign only; in the other the same token has neither the
 * fight nor a controller.
 */
const inFight = { encounterId: 'ambush', combatantId: 'innkeeper' }

/** What the DM put on a map that players may open, and maps that they may not. */
export const hiddenMaps: Secret = ({ journal: { world } }, { text, extra }) => {
  const markers = [{ x: 0, y: 0, id: 'k', label: text, description: text, visibility: 'dm' as const }]
  const tokens = [
    token('lurker', 1, { label: text, visibility: 'dm' }),
    token('shade-token', 2, { label: text, kind: 'character', entityId: 'shade' }),
    // Everybody sees the innkeeper, and nobody knows yet who is in on the ambush.
    token('innkeeper', 3, extra ? { ...inFight, controllerPurseIds: ['ben'] } : {}),
  ]
  world?.maps.push({ ...map, markers, tokens }, { ...map, id: 'm2', name: text, visible: false })
  if (extra) world?.maps.push({ ...map, id: 'm9', name: text, visible: false })
}

/**
 * What connects the city's map to maps and people that players don't know, and where the DM alone knows the smith to be.
 * Its place is one that they haven't heard of.
 */
export const hiddenConnections: Secret = ({ journal: { world } }, { text, copper, extra }) => {
  // Without m1 there is nothing to connect, and the zone below is left out as well.
  const city = world?.maps.find(({ id }) => id === 'm1')
  if (!world || !city) return
  const pin = (id: string, kind: string, visibility: string) => {
    // The remainder keeps x from 0 to 8/9 for whole amounts from 0 up: 700 leaves 7, which puts
    // the pin at about 0.78.
    return { id: `${kind}-${id}`, x: (copper % 9) / 9, y: 0, record: { kind, id }, label: text, visibility }
  }
  const door = (targetMapId: string, visibility: string) => {
    return { id: targetMapId, x: 0, y: 0, targetMapId, label: text, visibility }
  }
  city.connected = mapConnectionsSchema.parse({
    ...(extra && { parentMapId: 'm2' }),
    links: [door('m2', 'party'), ...(extra ? [door('tower', 'dm')] : [])],
    placements: [
      pin('smith', 'shop', 'dm'),
      ...(extra ? [pin('spy', 'npc', 'party'), pin('den', 'shop', 'party'), pin('shade', 'character', 'dm')] : []),
    ],
  })
  world.zones = [
    { id: 'lair', name: text, kind: 'custom', mapIds: ['m2'], locationIds: [], settings: { travel: 'free' } },
  ]
}

/** The left half of the cellar is explored, and at night Ana sees two squares far. All else is covered. */
export const coveredMaps: Secret = ({ journal: { world } }, truth) => {
  const { text, extra } = truth
  // The room spans the left half, so it takes in the point near and leaves out far. The cover
  // begins at 0.6 and lies wholly outside the room.
  const room = { id: 'room', kind: 'rectangle', reveal: true, a: { x: 0, y: 0 }, b: { x: 0.5, y: 1 } }
  const cover = { id: text, kind: 'ellipse', reveal: false, a: { x: 0.6, y: 0 }, b: { x: 1, y: 1 } }
  const fog = { enabled: true, shapes: extra ? [room, cover] : [room] }
  // The settings given here win over the common ones, and both are joined before parsing. Each
  // call builds its map and settings afresh.
  const add = (id: string, name: string, settings: object) => {
    const tabletop = tabletopSettingsSchema.parse({ ...coveredSettings(truth), ...settings })
    world?.maps.push({ ...coveredMap(truth), id, name, tabletop })
  }
  add('m3', 'Cellar', { fog, fogUndo: [{ shapes: [cover] }], movement: 'auto', playerTemplates: true })
  add('m4', 'Night', { vision: 'individual', movement: 'off' })
}

const near = { x: 0.1, y: 0.1 }
/**
 * Here lies what players mustn't find: the marker with the secret text, a light, a template and
 * the end of a wall.
 */
const far = { x: 0.9, y: 0.9 }

/** Players know its upper left corner. */
function coveredMap({ text, extra }: Truth): MapRecord {
  const well = { id: 'well', label: 'Well', description: 'Deep.', visibility: 'party' } as const
  // Ben's darkvision and the purse that controls him differ between the campaigns, though his
  // token stands in the same place in both.
  const ben = {
    vision: { rangeFeet: 10, darkvisionFeet: extra ? 5 : 0 },
    controllerPurseIds: [extra ? 'cleo' : 'mira'],
  }
  return {
    ...map,
    image: extra ? '/art/vault.webp' : '/art/cave.webp',
    anchors: extra ? [{ ...far, locationId: 'port' }] : [],
    markers: [
      { ...near, ...well },
      { ...far, ...well, id: 'k', label: text, description: text },
    ],
    tokens: [
      hero('ana', 0, { vision: { rangeFeet: 10 } }),
      hero('ben', 1, ben),
      token('lurker', 2, { label: text, visibility: 'dm' }),
      token('covered', 8, { label: text, row: 8 }),
      ...(extra ? [token('covered-too', 7, { label: text, row: 8 })] : []),
    ],
  }
}

function coveredSettings({ text, extra }: Truth): object {
  const burst = {
    id: 'blast',
    kind: 'circle',
    origin: near,
    distanceFeet: 5,
    controllerPurseId: extra ? 'ben' : 'cleo',
  }
  // Repeating one digit gives a hash of the full 64 characters. The map's own picture gets another
  // hash in each campaign, while the frame's stays the same.
  const picture = (digit: string) => ({ id: text, sha256: digit.repeat(64), mime: 'image/webp', width: 9, height: 9 })
  return {
    media: picture(extra ? 'a' : 'b'),
    frames: [{ id: text, audience: 'purse:ben', revision: 0, media: picture('c') }],
    lockedPurseIds: extra ? ['ben'] : [],
    walls: extra ? [{ id: text, a: { x: 0.8, y: 0.8 }, b: far, blocksMovement: true }] : [],
    lights: [{ id: text, at: far, radiusFeet: 5, color: '#ffffff' }],
    templates: [
      burst,
      { ...burst, id: text, label: text, origin: far },
      { ...burst, id: 'trap', label: text, visibility: 'dm' },
    ],
  }
}
