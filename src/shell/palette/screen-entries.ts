/*
 * Turns fixed rows of label, address and other names into palette entries for the DM or for a
 * player. The role's own list comes first, then the features open to that role, then the further
 * screens. That order counts: without a query, rankPaletteEntries keeps it, and of several entries
 * with one address it keeps the first. Those rows hold no keywords, so a search for another word
 * than the label finds them through their third part.
 */
import { featureIds } from '../features/offered-features.ts'
import { homePath } from '../links/app-paths.ts'
import { featureRegistry, featureTitle } from '../links/feature-registry.ts'
import { isOpenTo } from '../links/is-open-to.ts'
import type { PaletteEntry } from './palette-entry.ts'

/** What else people call it is separated by commas. */
type Screen = [label: string, href: string, called: string]

/**
 * Both roles' lists end with these rows, so a change here reaches the DM and the players alike.
 */
const shared: Screen[] = [
  ['Market', '/market', 'shop, shops, store, merchant, vendor, tavern, buy, sell, trade, prices, cost'],
  ['Library', '/library', 'records, references, rules, spells, creatures, monsters, handouts, books'],
  [
    'Maps',
    '/maps',
    'map, places, world map, battle map, fog of war, fog, tokens, tabletop, grid, vtt, fight, combat, enemies, move, travel, journey, photo, picture, image, area of effect, aoe',
  ],
]

const dmScreens: Screen[] = [
  ['Desk', homePath, 'home, campaign control, dashboard, start page'],
  [
    'Encounters',
    '/encounters',
    'combat, fight, battle, initiative, initiative tracker, monster, monsters, add monsters, statblock, stat block, random encounter, encounter generator, enemy, enemies, add enemies, turn order, rounds, damage, hp, hit points, hitpoints, health, death save, dead, dying, boss, conditions, concentration',
  ],
  ['Party', '/party', 'characters, players, heroes, group, permissions'],
  ...shared,
]

/**
 * '/party' has another label here than for the DM, yet the same id, "screen:/party", since ids
 * come from addresses.
 */
const playerScreens: Screen[] = [
  ['Home', homePath, 'start page, dashboard, news'],
  ['Character sheet', '/?view=sheet', 'character, my character, stats, hitpoints, spells, abilities, skills'],
  [
    'Party & inventory',
    '/party',
    'gold, money, coins, cash, wealth, total, wallet, purse, items, inventory, bag, backpack, stash, equipment, gear, attune, identify, charges, recharge',
  ],
  ['Campaign', '/share', 'room, lobby, rolls, players, friends, who is here'],
  ...shared,
]

/**
 * The role changes one row only: the catalog opens at "goods" for the DM and at "open5e" for
 * players. Addresses are compared whole, so '/share?tab=room' and '/share?chat=1' stay two entries
 * beside '/share'.
 */
function furtherScreens(dm: boolean): Screen[] {
  return [
    ['Multiplayer', '/share?tab=room', 'room, lobby, online, join, join code, connection, sync, kick, ban'],
    ['Messages', '/share?chat=1', 'chat, whisper, message, write'],
    [
      'Catalog',
      `/catalog?pane=${dm ? 'goods' : 'open5e'}`,
      'services, item list, magic items, equipment list, open5e, weapons, sword, armor, potions, food, rations',
    ],
    ['Settings', '/settings', 'options, preferences, configuration, setup'],
    ['Help', '/help', 'guide, manual, how to, tutorial, instructions, faq'],
    ['My account', '/account', 'sign in, log in, login, profile, register, email, cloud'],
  ]
}

function featureScreens(dm: boolean): Screen[] {
  // The title depends on the role too, and the filter drops features whose address isn't open to
  // it.
  return featureIds
    .map((id): Screen => [featureTitle(id, dm), `/features/${id}`, featureRegistry[id].called])
    .filter(([, href]) => isOpenTo(href, dm))
}

export function screenEntries(dm: boolean): PaletteEntry[] {
  return [...(dm ? dmScreens : playerScreens), ...featureScreens(dm), ...furtherScreens(dm)].map(
    ([label, href, called]) => ({ id: `screen:${href}`, group: 'Screens', label, hint: 'Screen', href, called }),
  )
}
