import {
  DoorOpen,
  Eye,
  EyeOff,
  Flag,
  Footprints,
  Lightbulb,
  LocateFixed,
  Lock,
  LockOpen,
  Map as MapIcon,
  MapPinned,
  MapPinPlus,
  Monitor,
  Ruler,
  Scaling,
  ScrollText,
  Send,
  Trash2,
  UserRoundPlus,
} from 'lucide-react'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { tokenFootprint, tokenSizeClasses } from '#model/records/world/token-size.ts'
import { partyMoveDestinations, type PartyMoveOptions } from '#model/rules/maps/party-move.ts'
import { snappedTokenPosition, tokenSizeLabels } from '#model/rules/maps/tokens.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { isPartySplit, partyGroupIds } from '#model/rules/party/party-groups.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import type { Seat } from '#storage/device/seat.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import type { SceneTools } from '../tools/scene-tools.ts'
import type { ViewActions } from '../view/use-view-actions.ts'
import type { MapViewportProps, SetupTool } from '../view/viewport-props.ts'
import type { ActionEntry, ActionGroup, ActionMenu } from './action-menu.ts'
import type { TokenActions } from './token-actions.ts'

export interface ActionScene {
  props: Pick<MapViewportProps, 'map' | 'maps' | 'table' | 'setup'>
  seat: Seat
  camera: MapCameraControl
  tools: SceneTools
  actions: ViewActions
  tokenActions: TokenActions
  /** The spot that was meant, and the tokens, if it was them. */
  point: MapPoint
  tokens: readonly MapToken[]
  /** How the party would go to another map. */
  party: PartyMoveOptions
  setParty: (options: PartyMoveOptions) => void
  /** A character of this seat that has no token here and may get one. */
  ownPurseId: string | undefined
  openSheet: (purseId: string) => void
}

/** Everything that can be done there, in the state in which it can be done now. */
export function actionsAt(scene: ActionScene): ActionMenu {
  const { seat, tokens } = scene
  if (tokens.length === 0) return seat.role === 'dm' ? groundForDm(scene) : groundForPlayers(scene)
  return seat.role === 'dm' ? tokensForDm(scene) : tokensForPlayers(scene)
}

function groundMenu({ props, point }: ActionScene, groups: ActionGroup[], wheel: ActionMenu['wheel']): ActionMenu {
  const { grid } = props.map
  const square = grid && snappedTokenPosition(grid, { column: 0, row: 0 }, point)
  return {
    title: 'Map actions',
    subtitle: square ? `Col ${square.column + 1} · Row ${square.row + 1}` : 'Here',
    announce: square ? `Map actions at column ${square.column + 1}, row ${square.row + 1}` : 'Map actions here',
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

function groundForDm(scene: ActionScene): ActionMenu {
  const { props, actions, tools, camera, point } = scene
  const arm = (tool: SetupTool) => props.setup && (() => actions.arm(tool, point))
  const groups: ActionGroup[] = [
    {
      label: 'Party',
      entries: [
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
        measure(scene),
        {
          id: 'share-view',
          icon: Monitor,
          label: 'Share this view with players',
          short: 'Share',
          ...(!props.map.visible && { disabled: true, hint: 'map hidden' }),
          run: () => tools.shareCamera({ ...point, zoom: camera.read().camera.scale }),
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
  return groundMenu(scene, groups, [
    ['marker'],
    ['place-record'],
    ['entrance'],
    ['move-party'],
    ['measure'],
    ['reveal'],
    ['share-view'],
  ])
}

const shift = (letter: string) => ({ shortcut: `⇧${letter}`, keys: `Shift+${letter}` })

/** The maps that the party can go to, and how it goes. */
function movePartyTo(scene: ActionScene): ActionEntry {
  const { props, party, setParty, tokenActions } = scene
  const { map, maps, table } = props
  const { submaps, connected } = partyMoveDestinations(maps, map)
  const way = ({ map: target, hint }: { map: MapRecord; hint: string }): ActionEntry => ({
    id: `move-party:${target.id}`,
    icon: MapIcon,
    label: target.name,
    hint,
    note: party.follow && target.visible ? 'players follow' : undefined,
    run: () => void tokenActions.moveParty(target, party),
  })
  const who = isPartySplit(table) ? partyGroupIds(table) : []
  const hasWays = submaps.length + connected.length > 0
  const choices: ActionGroup[] = [
    {
      label: 'Who moves',
      entries: who.map((id) => ({
        id: `group:${id}`,
        icon: Footprints,
        label: groupBadge(table, id).name,
        checked: (party.groupId ?? mainGroupId) === id,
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
  return {
    id: 'move-party',
    icon: Footprints,
    label: 'Move party to',
    short: 'Move party ▸',
    ...(!hasWays && { disabled: true, hint: 'no other maps' }),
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
  const { ownPurseId, tools, point, seat, openSheet } = scene
  const [purseId] = seat.purseIds
  const placeMine: ActionEntry[] = ownPurseId
    ? [
        {
          id: 'place-mine',
          icon: UserRoundPlus,
          label: 'Place my token here',
          short: 'Place me',
          run: () => tools.menu.claimAt(ownPurseId, point),
        },
      ]
    : []
  const sheet: ActionEntry[] = purseId ? [mySheet(() => openSheet(purseId))] : []
  const groups = [{ entries: [...placeMine, measure(scene), ...sheet] }]
  return groundMenu(scene, groups, [['place-mine'], ['measure'], ['my-sheet']])
}

const mySheet = (run: () => void): ActionEntry => ({
  id: 'my-sheet',
  icon: ScrollText,
  label: 'Open my sheet',
  short: 'My sheet',
  run,
})

const centreOn = ({ actions, point }: ActionScene): ActionEntry => ({
  id: 'centre',
  icon: LocateFixed,
  label: 'Centre',
  run: () => actions.lookAt(point),
})

function tokensForPlayers(scene: ActionScene): ActionMenu {
  const [token] = scene.tokens
  const label = token?.label || 'Token'
  const purseId = token?.entityId
  const entries = [...(purseId ? [mySheet(() => scene.openSheet(purseId))] : []), centreOn(scene)]
  return {
    title: label,
    subtitle: 'Your character',
    announce: `${label} actions`,
    groups: [{ entries }],
    wheel: [['my-sheet'], ['centre']],
  }
}

const kinds: Record<MapToken['kind'], string> = {
  creature: 'DM-only stats',
  character: 'Character',
  ship: 'Ship',
  other: 'Token',
}

/** "Medium", "Large 2×2", "Custom 3×3", "Tiny ¼". */
function sizeText(token: MapToken): string {
  const squares = tokenFootprint(token)
  const name = token.sizeClass ? tokenSizeLabels[token.sizeClass] : squares === 1 ? 'Medium' : 'Custom'
  return squares < 1 ? `${name} ¼` : squares > 1 ? `${name} ${squares}×${squares}` : name
}

function tokensForDm(scene: ActionScene): ActionMenu {
  const { tokens, props, tokenActions, openSheet } = scene
  const only = tokens.length === 1 ? tokens[0] : undefined
  const title = only ? only.label : `${tokens.length} tokens`
  const about = only && [sizeText(only).split(' ')[0], kinds[only.kind], only.visibility === 'dm' && 'Hidden']
  const sheetOf = only?.kind === 'character' ? only.entityId : undefined
  const isHidden = tokens.every(({ visibility }) => visibility === 'dm')
  const isLocked = tokens.every(({ locked }) => locked)
  const others = props.maps.filter(({ id, grid }) => id !== props.map.id && grid)
  const sheet: ActionEntry[] = sheetOf
    ? [{ id: 'open-sheet', icon: ScrollText, label: 'Open sheet', short: 'Sheet', run: () => openSheet(sheetOf) }]
    : []
  const groups: ActionGroup[] = [
    {
      entries: [
        ...sheet,
        isHidden
          ? {
              id: 'show',
              icon: Eye,
              label: 'Show to players',
              short: 'Show',
              run: () => tokenActions.hide(tokens, false),
            }
          : {
              id: 'hide',
              icon: EyeOff,
              label: 'Hide from players',
              short: 'Hide',
              run: () => tokenActions.hide(tokens, true),
            },
        isLocked
          ? {
              id: 'unlock',
              icon: LockOpen,
              label: 'Unlock movement',
              short: 'Unlock',
              run: () => tokenActions.lock(tokens, false),
            }
          : {
              id: 'lock',
              icon: Lock,
              label: 'Lock movement',
              short: 'Lock',
              run: () => tokenActions.lock(tokens, true),
            },
        centreOn(scene),
      ],
    },
    {
      entries: [
        {
          id: 'size',
          icon: Scaling,
          label: 'Size',
          short: 'Size ▸',
          hint: only && sizeText(only),
          submenu: [
            {
              entries: tokenSizeClasses.map((sizeClass) => ({
                id: `size:${sizeClass}`,
                icon: Scaling,
                label: tokenSizeLabels[sizeClass],
                checked: tokens.every(
                  (token) => (token.sizeClass ?? (token.footprint === undefined ? 'medium' : undefined)) === sizeClass,
                ),
                run: () => tokenActions.size(tokens, sizeClass),
              })),
            },
          ],
        },
        {
          id: 'send-to',
          icon: Send,
          label: 'Send to map',
          short: 'Send to ▸',
          ...(others.length === 0 && { disabled: true, hint: 'no other maps' }),
          submenu: [
            {
              entries: others.map((target) => ({
                id: `send:${target.id}`,
                icon: MapIcon,
                label: target.name,
                run: () => tokenActions.send(tokens, target),
              })),
            },
          ],
        },
      ],
    },
    {
      entries: [
        {
          id: 'remove',
          icon: Trash2,
          label: only ? 'Remove token…' : `Remove ${tokens.length} tokens…`,
          short: 'Remove',
          danger: true,
          run: () => void tokenActions.remove(tokens),
        },
      ],
    },
  ]
  return {
    title,
    subtitle: about ? about.filter(Boolean).join(' · ') : 'Applies to the selection',
    announce: `${title} actions`,
    groups,
    wheel: [['open-sheet'], ['hide', 'show'], ['lock', 'unlock'], ['centre'], ['size'], ['send-to'], ['remove']],
  }
}
