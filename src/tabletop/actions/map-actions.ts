/*
 * Builds the menu and the wheel for one spot of the map, for a DM or a player, on tokens or on
 * bare ground. actionsAt adds the token actions to the scene and picks one of four builders; the
 * two for bare ground are here and share groundMenu for their titles. Building only describes:
 * what changes something sits in the run closures, which work on the scene they were built from.
 * For the DM, an entry that can't be done now keeps its place and turns idle, while players simply
 * don't get it.
 */
import {
  DoorOpen,
  Eye,
  EyeOff,
  Flag,
  Footprints,
  Lightbulb,
  Map as MapIcon,
  MapPinned,
  MapPinPlus,
  Monitor,
  PawPrint,
  Pencil,
  Ruler,
  Swords,
  Trash2,
  UserRoundPlus,
  Users,
  UsersRound,
} from 'lucide-react'
import type { MapMarker, MapRecord } from '#model/records/world/map-record.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import { isFogHiding } from '#model/rules/maps/fog.ts'
import { partyMoveDestinations } from '#model/rules/maps/party-move.ts'
import { snappedTokenPosition } from '#model/rules/maps/tokens.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { partyStandpoints } from '#model/rules/party/group-members.ts'
import { squareName } from '../tokens/token-look.ts'
import { partyHere } from '../view/party-on-map.ts'
import { changeMarker, removeMarker, turnedMarker } from '../place/marker-change.ts'
import type { SetupTool } from '../view/viewport-props.ts'
import { type ActionScene, mySheet, ping, without } from './action-scene.ts'
import { tokenActionsOn } from './token-actions.ts'
import { tokensForDm, tokensForPlayers } from './token-menu.ts'
import type { ActionEntry, ActionGroup, ActionMenu } from './action-menu.ts'

/** Everything that can be done there, in the state in which it can be done now. */
export function actionsAt(asked: Omit<ActionScene, 'tokenActions'>): ActionMenu {
  const { seat, tokens, props, tools } = asked
  // Made anew on each call from the scene's own map and table, so the token entries act on the
  // same state that they were worded from.
  const scene = { ...asked, tokenActions: tokenActionsOn({ ...props, tools }) }
  // Any role but 'dm' gets the players' menu.
  if (tokens.length === 0) return seat.role === 'dm' ? groundForDm(scene) : groundForPlayers(scene)
  return seat.role === 'dm' ? tokensForDm(scene) : tokensForPlayers(scene)
}

function groundMenu({ props, point }: ActionScene, groups: ActionGroup[], wheel: ActionMenu['wheel']): ActionMenu {
  const { grid } = props.map
  // There is no token on bare ground, so a plain position at 0, 0 is handed in with the point. The
  // square counts from 0 and the subtitle from 1: column 3, row 0 reads "Col 4 · Row 1". A map
  // without a grid has no square, and the words fall back to "here".
  const square = grid && snappedTokenPosition(grid, { column: 0, row: 0 }, point)
  return {
    title: 'Map actions',
    subtitle: square ? `Col ${square.column + 1} · Row ${square.row + 1}` : 'Here',
    announce: square ? `Map actions at ${squareName(square)}` : 'Map actions here',
    groups,
    wheel,
  }
}

const measure = ({ actions, tools, point }: ActionScene): ActionEntry => ({
  id: 'measure',
  icon: Ruler,
  label: 'Measure from here',
  short: 'Measure',
  shortcut: 'M',
  keys: 'M',
  run: () => {
    actions.selectTool('measure')
    tools.menu.measureFrom(point)
  },
})

/**
 * The groups below stay the same in any state, so that entries don't jump about; only the groups
 * of markers at the spot come and go, ahead of the others.
 */
function groundForDm(scene: ActionScene): ActionMenu {
  const { props, actions, tools, camera, point, partyPlacement } = scene
  const { grid, tokens = [] } = props.map
  // An id that has no token on this map yields an empty list and drops out, so "none selected"
  // goes by tokens that are really here.
  const selected = tools.selection.ids.flatMap((id) => findById(tokens, id) ?? [])
  const formation = tools.group.formation
  // Kept as a function, not a result: it is called once for the note and again when the entry
  // runs, and the tokens placed are those of the second call.
  const party = partyPlacement.first
  // Without setup tools this gives undefined instead of a function, and an entry without run
  // counts as idle. That is how all entries that use arm switch off together.
  const arm = (tool: SetupTool) => props.setup && (() => actions.arm(tool, point))
  const groups: ActionGroup[] = [
    ...scene.markers.map((marker) => markerGroup(scene, marker)),
    {
      label: 'Encounter',
      entries: [
        {
          id: 'start-encounter',
          icon: Swords,
          label: 'Start encounter here…',
          short: 'Encounter',
          run: () => actions.askAt('encounter', point),
        },
        {
          id: 'add-creatures',
          icon: PawPrint,
          label: 'Add creatures here…',
          short: 'Creatures',
          hint: 'SRD',
          ...without(grid, 'no grid'),
          run: () => actions.askAt('creatures', point),
        },
        {
          id: 'add-characters',
          icon: UserRoundPlus,
          label: 'Add characters here…',
          short: 'Characters',
          ...without(grid, 'no grid'),
          run: () => actions.askAt('characters', point),
        },
      ],
    },
    {
      label: 'Party',
      entries: [
        {
          id: 'place-party',
          icon: UsersRound,
          label: 'Place party here',
          short: 'Party',
          ...shift('A'),
          ...without(grid, 'no grid'),
          note: `${formation.shape}, ${countOf(party().tokens.length, 'token')}`,
          // Both flags stand after the spread, so they hold whatever party() says about them.
          run: () => tools.menu.placeAt({ ...party(), isParty: false, makeDefault: false }, point),
        },
        {
          id: 'place-selected',
          icon: Users,
          label: 'Place selected here',
          ...without(grid, 'no grid'),
          ...without(selected.length > 0, 'none selected'),
          run: () => tools.menu.placeAt({ tokens: selected, mode: 'formation' }, point),
        },
        movePartyTo(scene),
        { id: 'party-position', icon: MapPinned, label: 'Set party position here', run: arm('party') },
      ],
    },
    {
      label: 'Place',
      entries: [
        {
          id: 'place-record',
          icon: MapPinPlus,
          label: 'Place record here…',
          short: 'Record',
          ...shift('R'),
          run: arm('record'),
        },
        { id: 'marker', icon: Flag, label: 'Marker here', short: 'Marker', ...shift('M'), run: arm('marker') },
        {
          id: 'entrance',
          icon: DoorOpen,
          label: 'Entrance here',
          short: 'Entrance',
          ...shift('E'),
          run: arm('entrance'),
        },
      ],
    },
    {
      label: 'Table',
      entries: [
        ping(scene, 'Ping here'),
        measure(scene),
        {
          id: 'share-view',
          icon: Monitor,
          label: `Share this ${props.map.visible ? 'view' : 'map'} with players`,
          short: 'Share',
          // Reads the camera when the entry is chosen, not when the menu is built, so the shared
          // zoom is the one the DM has at that moment.
          run: () => tools.views.share({ ...point, zoom: camera.read().camera.scale }),
        },
      ],
    },
    {
      label: 'Reveal',
      entries: [
        {
          id: 'reveal',
          icon: Eye,
          label: 'Reveal around here',
          short: 'Reveal',
          // A first place that is revealed would cover all the rest of an open map.
          ...without(isFogHiding(mapTabletopSettings(props.map).fog), 'nothing covered'),
          run: () => tools.menu.revealAround(point),
        },
        {
          id: 'light',
          icon: Lightbulb,
          label: 'Add light here',
          short: 'Light',
          ...shift('I'),
          run: () => tools.menu.addLightAt(point),
        },
      ],
    },
  ]
  // The wheel names its entries by id, so an id changed above must change here too. With seven of
  // them it is as full as the tests allow.
  return groundMenu(scene, groups, [
    ['start-encounter'],
    ['add-creatures'],
    ['add-characters'],
    ['place-party'],
    ['move-party'],
    ['ping'],
    ['reveal'],
  ])
}

function markerGroup({ props, actions, tools }: ActionScene, marker: MapMarker): ActionGroup {
  // Without setup tools only editing turns idle; showing, hiding and removing still work. For
  // editing, the marker is handed to arm twice: once as the point, since it has an x and y of its
  // own, and once as the marker.
  const { map, setup } = props
  // A marker for the DM alone is offered "Show to players" with the open eye, any other "Hide from
  // players". Icon and label tell what will happen, not how things stand.
  const isHidden = marker.visibility === 'dm'
  return {
    label: marker.label,
    entries: [
      {
        id: 'edit-marker',
        icon: Pencil,
        label: 'Edit or move marker…',
        run: setup && (() => actions.arm('marker', marker, marker)),
      },
      {
        id: 'turn-marker',
        icon: isHidden ? Eye : EyeOff,
        label: isHidden ? 'Show to players' : 'Hide from players',
        run: () => tools.act(changeMarker(map.id, marker, turnedMarker(marker))),
      },
      {
        id: 'remove-marker',
        icon: Trash2,
        label: 'Remove marker',
        danger: true,
        run: () => removeMarker(map.id, marker),
      },
    ],
  }
}

/**
 * One letter gives two spellings: shift('A') shows ⇧A in the menu and puts Shift+A into
 * aria-keyshortcuts for screen readers. It only describes the key and binds nothing.
 */
const shift = (letter: string) => ({ shortcut: `⇧${letter}`, keys: `Shift+${letter}` })

/** The maps that the party can go to, and how it goes. */
function movePartyTo(scene: ActionScene): ActionEntry {
  const { props, party, setParty, tokenActions } = scene
  const { map, maps, table } = props
  const { submaps, connected } = partyMoveDestinations(maps, map)
  const together = partyStandpoints(table)
  // There is a choice of who moves only with two or more standpoints. With one or none the list is
  // empty, the mover stays undefined, and moveParty falls back to the main group for the name it
  // tells. The menu leaves out the empty "Who moves" group.
  const who = together.length > 1 ? together : []
  // Whoever was chosen may have joined others since.
  const mover = who.find((id) => id === party.groupId) ?? who.find((id) => id === partyHere(table, map))
  // The note promises that players follow only when the DM wants it and the target is visible. For
  // a hidden target the note is missing, yet the wish itself is still passed on to moveParty.
  const way = ({ map: target, hint }: { map: MapRecord; hint: string }): ActionEntry => ({
    id: `move-party:${target.id}`,
    icon: MapIcon,
    label: target.name,
    hint,
    note: party.follow && target.visible ? 'players follow' : undefined,
    // The mover replaces the stored groupId, which may name a group that is no longer on offer.
    run: () => void tokenActions.moveParty(target, { ...party, groupId: mover }),
  })
  const hasWays = submaps.length + connected.length > 0
  // Entries with checked run at once and leave the menu open, so several can be set before a map
  // is picked.
  const choices: ActionGroup[] = [
    {
      label: 'Who moves',
      entries: who.map((id) => ({
        id: `group:${id}`,
        icon: Footprints,
        label: groupBadge(table, id).name,
        checked: mover === id,
        // setParty takes the whole object, spread from the party this menu was built with. The
        // menu must therefore be built anew after each change, or the next click would take back
        // the one before.
        run: () => setParty({ ...party, groupId: id }),
      })),
    },
    {
      entries: [
        {
          id: 'follow',
          icon: Monitor,
          label: "Players' scene follows",
          checked: party.follow,
          run: () => setParty({ ...party, follow: !party.follow }),
        },
        {
          id: 'place-tokens',
          icon: Footprints,
          label: 'Place party tokens at the entry',
          checked: party.placeTokens,
          run: () => setParty({ ...party, placeTokens: !party.placeTokens }),
        },
      ],
    },
  ]
  // With nowhere to go, the entry stays visible but disabled. The list of maps counts the current
  // one too: a length of 1 means "no other maps", while 2 or more means that others exist and none
  // is connected.
  return {
    id: 'move-party',
    icon: Footprints,
    label: 'Move party to',
    short: 'Move party ▸',
    ...(!hasWays && { disabled: true, hint: maps.length > 1 ? 'no connected maps' : 'no other maps' }),
    submenu: hasWays
      ? [
          { label: `Submaps of ${map.name}`, entries: submaps.map(way) },
          { label: 'Connected', entries: connected.map(way) },
          ...choices,
        ]
      : [],
  }
}

function groundForPlayers(scene: ActionScene): ActionMenu {
  const { ownPurseId, props, tools, point, seat, openSheet } = scene
  // Only the first purse of the seat opens a sheet. Placing a token depends on ownPurseId instead,
  // so either entry can appear without the other.
  const [purseId] = seat.purseIds
  const placeMine: ActionEntry[] = ownPurseId
    ? [
        {
          id: 'place-mine',
          icon: UserRoundPlus,
          label: 'Place my token here',
          short: 'Place me',
          hint: findById(props.table.purses, ownPurseId)?.name,
          run: () => tools.menu.claimAt(ownPurseId, point),
        },
      ]
    : []
  const sheet: ActionEntry[] = purseId ? [mySheet(() => openSheet(purseId))] : []
  // At a silent table the ping is left out altogether, not shown as idle.
  const pingHere = scene.actions.isSilent ? [] : [ping(scene, 'Ping here')]
  const groups = [{ entries: [...placeMine, ...pingHere, measure(scene), ...sheet] }]
  // Some of these ids may have no entry above, such as 'ping' at a silent table; they then fill no
  // place on the wheel.
  return groundMenu(scene, groups, [['place-mine'], ['ping'], ['measure'], ['my-sheet']])
}
