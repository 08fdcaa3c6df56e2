/*
 * Builds the action menu for map tokens as plain data, in one form for players and a fuller one
 * for the DM. Both builders read a scene that holds the tokens, the map's props and the callbacks,
 * and hand back a title, groups of entries and a wheel made of entry ids. Building a menu changes
 * no token: the work sits in the `run` closures, which act on the tokens the scene held when the
 * menu was built. The wheel may name ids that the groups lack, since the entries depend on the
 * state of the tokens.
 */
import {
  Eye,
  EyeOff,
  LogOut,
  LocateFixed,
  Lock,
  LockOpen,
  Map as MapIcon,
  Move,
  Scaling,
  ScrollText,
  Send,
  Swords,
  Trash2,
  UserCog,
} from 'lucide-react'
import { byName } from '#ledger/whole-ledger.ts'
import { countOf } from '#model/base/text.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { tokenFootprint, tokenSizeClasses } from '#model/records/world/token-size.ts'
import { tokenCombatKey } from '#model/rules/maps/map-combat.ts'
import { tokenSizeLabels } from '#model/rules/maps/tokens.ts'
import { type ActionScene, mySheet, ping, without } from './action-scene.ts'
import type { ActionEntry, ActionGroup, ActionMenu } from './action-menu.ts'

/**
 * The point is read when the entry is built, so a map panned in the meantime still goes to the
 * point the menu was opened for.
 */
const centreOn = ({ actions, point }: ActionScene): ActionEntry => ({
  id: 'centre',
  icon: LocateFixed,
  label: 'Centre',
  run: () => actions.lookAt(point),
})

/**
 * Works from the first token alone and copes with an empty list: the title becomes "Token" and the
 * sheet entry drops out with the missing `entityId`. An empty label falls back too, because of
 * `||`.
 */
export function tokensForPlayers(scene: ActionScene): ActionMenu {
  const [token] = scene.tokens
  const label = token?.label || 'Token'
  const purseId = token?.entityId
  // A silent scene gets no ping, and a token without an entity no sheet. With both gone just the
  // centre entry is left, though the wheel below still names all three ids.
  const entries = [
    ...(purseId ? [mySheet(() => scene.openSheet(purseId))] : []),
    ...(scene.actions.isSilent ? [] : [ping(scene, 'Ping')]),
    centreOn(scene),
  ]
  return {
    title: label,
    subtitle: 'Your character',
    announce: `${label} actions`,
    groups: [{ entries }],
    wheel: [['my-sheet'], ['ping'], ['centre']],
  }
}

/**
 * Typed over the whole union, so a new kind of token doesn't compile until it has a text here.
 */
const kinds: Record<MapToken['kind'], string> = {
  creature: 'DM-only stats',
  character: 'Character',
  ship: 'Ship',
  other: 'Token',
}

/** "Medium", "Large 2×2", "Custom 3×3", "Tiny ¼". */
function sizeText(token: MapToken): string {
  // Squares along one side, so 2 reads "2×2". Whatever is below 1 reads "¼", without regard to the
  // exact fraction.
  const squares = tokenFootprint(token)
  // The size class goes before the footprint. Without a class, a footprint of 1 is "Medium" and
  // another is "Custom", so a bare 3 gives "Custom 3×3".
  const name = token.sizeClass ? tokenSizeLabels[token.sizeClass] : squares === 1 ? 'Medium' : 'Custom'
  return squares < 1 ? `${name} ¼` : squares > 1 ? `${name} ${squares}×${squares}` : name
}

/**
 * Serves one token and a whole selection alike. `only` is set for exactly one token, and what
 * makes no sense for several hangs on it: sheet, tracker, controllers and the size hint.
 */
export function tokensForDm(scene: ActionScene): ActionMenu {
  const { tokens, props, tokenActions, openSheet, openEncounter, actions, tools, isFighting } = scene
  const only = tokens.length === 1 ? tokens[0] : undefined
  // The token's own encounter goes before the map's. This id is for the tracker entry; the
  // initiative entries go by `scene.encounterId`, which can differ.
  const encounterId = only && (only.encounterId ?? props.map.encounterId)
  const title = only ? only.label : countOf(tokens.length, 'token')
  // Keeps the first word of the size, so a hidden "Large 2×2" character reads "Large · Character ·
  // Hidden". The `false` of a visible token is filtered out where the subtitle is joined.
  const about = only && [sizeText(only).split(' ')[0], kinds[only.kind], only.visibility === 'dm' && 'Hidden']
  const sheetOf = only?.kind === 'character' ? only.entityId : undefined
  // A mixed selection counts as shown and is offered "Hide": with two hidden tokens and one
  // visible, a single choice brings all three to the same state. Locking below follows the same
  // rule.
  const isHidden = tokens.every(({ visibility }) => visibility === 'dm')
  const isLocked = tokens.every(({ locked }) => locked)
  // Tokens can go to other maps that have a grid. If none is left, "Send to map" is disabled, and
  // its hint tells a campaign with one map from one whose other maps lack a grid.
  const others = byName(props.maps).filter(({ id, grid }) => id !== props.map.id && grid)
  const sheet: ActionEntry[] = sheetOf
    ? [{ id: 'open-sheet', icon: ScrollText, label: 'Open sheet', short: 'Sheet', run: () => openSheet(sheetOf) }]
    : []
  // A creature gets this entry even when neither it nor the map has an encounter; `run` is then
  // undefined.
  const tracker: ActionEntry[] =
    only?.encounterId || only?.kind === 'creature'
      ? [
          {
            id: 'open-tracker',
            icon: Swords,
            label: 'Open in tracker',
            short: 'Tracker',
            run: encounterId === undefined ? undefined : () => openEncounter(encounterId, tokenCombatKey(only)),
          },
        ]
      : []
  const controllers: ActionEntry[] = only
    ? [
        {
          id: 'controllers',
          icon: UserCog,
          label: 'Controllers…',
          // `inspect` is given no token, so the selection has to be narrowed to this one first.
          run() {
            tools.selection.select([only.id])
            actions.inspect()
          },
        },
      ]
    : []
  // Later keys win in these literals: `run` stands after the spread of `without(…)` and is set
  // whatever that returns. "Add to initiative" loses its `run` once all tokens fight, while
  // "Remove from combat" needs one that does, so with one fighter among three both have a `run`.
  const groups: ActionGroup[] = [
    {
      entries: [
        ...sheet,
        ...tracker,
        {
          id: 'move-to',
          icon: Move,
          label: 'Move to…',
          short: 'Move',
          ...without(props.map.grid, 'no grid'),
          run: () => actions.placeGroup({ tokens, mode: 'same shape' }),
        },
        isHidden
          ? {
              id: 'show',
              icon: Eye,
              label: 'Show to players',
              short: 'Show',
              // The flag is the state wanted afterwards, not a toggle, so tokens that differ end
              // up alike.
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
      ],
    },
    {
      entries: [
        {
          id: 'add-initiative',
          icon: Swords,
          label: 'Add to initiative',
          short: 'Initiative',
          ...without(scene.encounterId, 'no encounter'),
          run: tokens.every(isFighting) ? undefined : () => void tokenActions.joinFight(tokens),
        },
        {
          id: 'remove-combat',
          icon: LogOut,
          label: 'Remove from combat',
          short: 'Initiative',
          disabled: scene.encounterId === undefined,
          run: tokens.some(isFighting) ? () => void tokenActions.leaveFight(tokens) : undefined,
        },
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
                // For the check mark above, a token with neither class nor footprint counts as
                // medium, and one with a bare footprint matches no class.
                run: () => tokenActions.size(tokens, sizeClass),
              })),
            },
          ],
        },
        ...controllers,
        {
          id: 'send-to',
          icon: Send,
          label: 'Send to map',
          short: 'Send to ▸',
          ...(others.length === 0 && {
            disabled: true,
            hint: props.maps.length > 1 ? 'other maps have no grid' : 'no other maps',
          }),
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
          label: only ? 'Remove token…' : `Remove ${countOf(tokens.length, 'token')}…`,
          short: 'Remove',
          shortcut: 'Del',
          keys: 'Delete',
          danger: true,
          run: () => void tokenActions.remove(tokens),
        },
      ],
    },
  ]
  // Inner lists pair related ids. "hide" and "show" exclude each other, but a character with an
  // `encounterId` has both "open-sheet" and "open-tracker". "move-to" and "controllers" are in the
  // groups alone.
  return {
    title,
    subtitle: about ? about.filter(Boolean).join(' · ') : 'Applies to the selection',
    announce: `${title} actions`,
    groups,
    wheel: [
      ['open-sheet', 'open-tracker'],
      ['hide', 'show'],
      ['lock', 'unlock'],
      ['add-initiative', 'remove-combat'],
      ['size'],
      ['send-to'],
      ['remove'],
    ],
  }
}
