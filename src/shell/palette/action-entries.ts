/*
 * Supplies the palette's entries for things to do, as opposed to screens found by their own name.
 * Each is written as a short tuple, in a separate set for the DM and for players, and both
 * exported functions pick a set by role and turn it into palette entries the same way. The sets
 * are constants built when the module loads, except the DM's actions, which depend on whether a
 * session is running. Tuples that both roles need are declared once and placed in both task lists,
 * so they must stand above those lists.
 */
import { purseAnchorId } from '../links/anchors.ts'
import { openSessionSheet } from '../session/sheet-state.ts'
import type { PaletteEntry } from './palette-entry.ts'
import { openShortcutsSheet } from './palette-state.ts'

/** What people call it is separated by commas, in their words: they find it by these as by its name. */
type Action = [label: string, hint: string, href: string, called: string, opens?: () => void]

/**
 * The hint for starting and for ending a session, which are carried out in the same place.
 */
const desk = 'Desk → session controls'

/** An action joins with the screen that carries it out at its address. */
function dmActions(isPlaying: boolean): Action[] {
  // Built anew on each call because one row depends on `isPlaying`: `true` gives "End session",
  // `false` gives "Start session", and never both. The two rows share address and callback, so
  // they differ just in label and search words. Since the label also makes the id, the entry's id
  // changes with the session: `action:End session` becomes `action:Start session`.
  return [
    ['Award loot', 'Loot review in Encounters', '/encounters?review=1', 'treasure, reward, conclude encounter'],
    [
      'Add loot',
      'Party → Add loot',
      '/party?action=add',
      'loot, steal, stolen, add item, add gold, add coins, new item, give gold, paste, spreadsheet, excel',
    ],
    isPlaying
      ? ['End session', desk, '/?view=home#sessions', 'stop session, next session, end evening', openSessionSheet]
      : ['Start session', desk, '/?view=home#sessions', 'begin session, new session, play', openSessionSheet],
    // Hours alone heal nobody: whoever looks for a rest is led to Session Time, which begins with the rests.
    ['Advance 8 h', 'Session Time, 8 hours entered', '/features/time?hours=8', 'pass time, next day, tomorrow'],
    [
      'New quest',
      'Quests → New quest',
      '/features/quests?quest=new',
      'add quest, create quest, new mission, objective',
    ],
    ['Review Inbox', 'Approve or deny requests', '/features/review', 'approve, approvals, requests, pending, deny'],
    [
      'Give to a player',
      'Party → Give',
      '/party?action=give',
      'give, hand over, transfer, give item, give coins, give money',
    ],
    ['Split the party', 'Party → Split the party', '/party?action=split-party', 'groups, separate'],
    ['Split coins', 'Party → Split coins', '/party?action=split', 'split, split loot, split gold, share money, divide'],
    [
      'Record a payment',
      'Party → Payment',
      '/party?action=pay',
      'pay, spend, spend gold, remove coins, take gold, fine, tip, bribe, donate, donation, gamble, bet, earnings, hire, hire a guide, hireling, mercenary, wages',
    ],
    ['Customize shortcuts', 'Desk → Pinned', '/?view=home&customize=1#saved-shortcuts', 'pins, pinned, edit desk'],
    [
      'Invite players',
      'Multiplayer → Room',
      '/share?tab=room',
      'invite, invitation, invite friends, join link, qr code, host, add player, online',
    ],
    [
      'Preview as player',
      'Party → Preview as player (read-only)',
      '/party?preview=1',
      'view as player, player view, see as player',
    ],
    [
      'What players can see',
      'Visibility settings, hidden counts & preview',
      '/features/visibility',
      'visibility, hide, hidden, reveal, secret, dm only, black market',
    ],
  ]
}

/**
 * These do not depend on a running session, so a constant is enough. "Give to a player" has the
 * DM's label and address, and so the same id, but its own hint and search words; that causes no
 * clash, since one role's list is used at a time. Words such as "pay" or "hire" lead players to a
 * request at the bank, where the DM's lead to recording a payment.
 */
const playerActions: Action[] = [
  [
    'Give to a player',
    'Inventory → Give',
    '/party?action=give',
    'give, hand over, transfer, send gold, give item, give money, trade',
  ],
  [
    'Request a payment',
    'Bank',
    '/features/bank#request-payment',
    'pay, spend, spend gold, fine, tip, bribe, donate, donation, gamble, bet, hire, hire a guide, hireling, mercenary, wages',
  ],
  [
    'Open my character sheet',
    'Character sheet',
    '/?view=sheet',
    'sheet, level up, xp, experience, hp, hit points, health, heal, damage, death save, dead, dying, conditions, spell slots, prepare spells, cast, concentration, spellbook, multiclass, ac, stats, rest, long rest, short rest',
  ],
  ['Roll dice', 'Character → Dice', '/characters#dice', 'roll, dice, d20, initiative, attack'],
  ['Open quest log', 'Quest log', '/features/quests', 'quests, missions, objectives'],
]

/**
 * Declared by itself because both task lists contain it, each at a place of its own, while the
 * shared tasks come as one block at the end. The type annotation is needed: without it TypeScript
 * would infer `string[]`, which does not fit the tuple of four texts and an optional callback.
 */
const backup: Action = [
  'Back up or restore',
  'Settings → Device backups',
  '/settings#backups',
  'backup, save, copy, restore, export, import file, download campaign, duplicate campaign, import campaign, move campaign, other laptop, another computer, same adventure again, one-shot, convention',
]
/**
 * The common address of printing, levelling up, importing and opening character sheets. The dice
 * rows spell out the same path with `#dice` added, so they do not follow a change made here.
 */
const sheets = '/characters'
/**
 * Reads `sheets` while the module loads, so it has to stay below that constant. The address is the
 * sheets' screen itself; the hint tells the remaining steps to the print command.
 */
const printSheet: Action = [
  'Print a character sheet',
  'Character sheet → Sheet tools → Print sheet',
  sheets,
  'paper, pdf, print',
]
/**
 * Just the search words are shared, not a whole row: the DM finds the setting at
 * `/settings#appearance`, players at `/?view=home#management`. A word added here works for both.
 */
const look = 'theme, dark mode, light mode, night, appearance, colours, colors, font size, text size, zoom'
/**
 * Carries no callback, so the entry offers the address of the account screen and does not itself
 * sign anyone out.
 */
const signOut: Action = ['Sign out', 'My account', '/account', 'log out, logout, sign off']
/**
 * Spread into the end of both task lists, so a row added here reaches the DM and players alike,
 * and its address and hint must hold for both. The spell row works together with the Open5e
 * browser, which reads `kind=spells` from the address and opens that section; with no `find` in
 * it, no search starts by itself. "Keyboard shortcuts" is the one row here with a callback, given
 * besides its address.
 */
const everybodysTasks: readonly Action[] = [
  signOut,
  [
    'Fairness',
    'Party → Fairness',
    '/party?section=fairness',
    'fair share, who got how much, who got more, who is behind',
  ],
  [
    'Look up a spell',
    'Library → Spells',
    '/catalog?pane=open5e&kind=spells',
    'spell description, cantrip, ritual, learn a spell, new spell, spell list',
  ],
  [
    'Names',
    'Library → Names',
    '/catalog?pane=names',
    'name generator, random name, npc name, tavern name, shop name, town name, village name',
  ],
  [
    'Password & recovery key',
    'My account → Profile',
    '/account#account-recovery',
    'password, change password, forgot password, security, reset password',
  ],
  ['Delete my account', 'How to have it deleted', '/privacy#deleting', 'delete account, close account, remove account'],
  [
    'Session recaps',
    'Journal → Session recaps',
    '/?view=overview#recorded-sessions',
    'recap, last session, previous session, what happened, what did we do, summary',
  ],
  ['Report a bug', 'My account → Support', '/account#bug-reports', 'bug, problem, support, contact, feedback, error'],
  ['Find a group', 'Community', '/community', 'find players, looking for group, lfg'],
  ['Message & turn alerts', 'Multiplayer → Alerts', '/share?tab=notifications', 'notifications, alerts, mute'],
  ['Keyboard shortcuts', 'All keys', '/help', 'keys, hotkeys, keyboard', openShortcutsSheet],
]

/** What is looked for by name, since it stands within a screen that is called something else. */
const dmTasks: readonly Action[] = [
  [
    'Add a character',
    'Party → Add character',
    `/party#${purseAnchorId('new')}`,
    'add character, new character, create character, make a character, character builder, character creator, add hero, add pc',
  ],
  [
    'Remove a character',
    'Party → Characters → “…” beside it',
    '/party?section=characters',
    'remove, remove character, delete character, character died, character left',
  ],
  [
    'Release a character',
    'Multiplayer → Room',
    '/share?tab=room',
    'change character, swap characters, switch character, other player, new phone, lost phone',
  ],
  [
    'Allow character editing',
    'Party → Characters → “…” beside it',
    '/party?section=characters',
    'open editing, allow editing, edit sheet, let players edit, unlock sheet, locked sheet, permissions, inventory permission, enter coins, enter items',
  ],
  [
    'Award XP or milestones',
    'Party → Characters',
    '/party?action=xp',
    'xp, exp, experience, give xp, milestone, experience points',
  ],
  [
    'Character sheets',
    'Party → Characters',
    sheets,
    'sheet, hp, hit points, health, heal, stats, skills, abilities, ability scores, spell slots, prepare spells, multiclass, armor class',
  ],
  ['Level up', 'Character sheets', sheets, 'level, new level'],
  [
    'Funds & inventory',
    'Party',
    '/party?section=funds',
    'gold, money, coins, cash, wealth, total, wallet, purse, party fund, inventory, items, bag, backpack, stash, equipment, gear, identify, attune, charges, recharge, platinum, convert coins, make change',
  ],
  ['Treasure pool', 'Party → Pool', '/party?section=pool', 'hoard, chest, pool, unclaimed loot, need or greed, claims'],
  [
    'Delete a campaign',
    'Settings → Campaign → Danger zone',
    '/settings#delete-campaign',
    'delete, delete campaign, remove campaign, erase, wipe',
  ],
  [
    'New campaign',
    'Settings → Campaign',
    '/settings#campaign',
    'create campaign, another campaign, switch campaign, open campaign, rename campaign, campaigns, reset, start over',
  ],
  ['Campaign password', 'Settings → Players & permissions', '/settings#password', 'dm password, lock'],
  [
    'Lend this device to a player',
    'Settings → Players & permissions → Change device role',
    '/settings#password',
    'change role, switch to player, player mode, hand over the laptop, pass the laptop, one laptop, share laptop, tablet, same device, one device',
  ],
  [
    'Lead with another DM, or hand the campaign on',
    'How to do it',
    '/help?guide=dm#permissions',
    'new dm, next dm, change dm, second dm, two dms, co-dm, guest dm, substitute, rotating dm, new gm, hand over campaign, transfer campaign, take turns',
  ],
  backup,
  [
    'Character locations & downtime',
    'Party → Characters',
    '/party?section=characters&placement=anybody',
    'placement, move character, npc companion, away',
  ],
  ['Import a character', 'Character sheets → Import', sheets, 'import, pdf, json, picture, scan, paper sheet'],
  ['Roll dice', 'Character → Dice', '/characters#dice', 'roll, dice, d20'],
  [
    'Roll without players seeing it',
    'Encounters → Roll history',
    '/encounters',
    'secret roll, hidden roll, private roll, blind roll, dm roll, gm roll, dice',
  ],
  ['Import a PDF book', 'Library → Books', '/books', 'rulebook, pdf, books'],
  ['Import a resource pack', 'Library → Resource packs', '/library#resource-packs', 'json, creatures, items, homebrew'],
  [
    'Add or remove a shop',
    'Market',
    '/market',
    'new shop, delete shop, remove shop, create shop, paste, spreadsheet, excel',
  ],
  [
    'Add or remove a place',
    'Market → Prepare the market',
    '/market#market-locations',
    'new town, add city, create location, edit place, rename town, delete town, remove location, region, village',
  ],
  ['Add or remove an NPC', 'People & NPCs', '/features/npcs', 'new npc, delete npc, remove npc, create npc'],
  [
    'Import or remove a map',
    'Maps',
    '/maps',
    'add map, new map, upload map, delete map, remove map, universal vtt, uvtt, dd2vtt',
  ],
  [
    'Market events',
    'Financial Settings',
    '/features/financial#market-events',
    'market event, festival, holiday, feast, fair, sale, discount, cheaper, dearer, shortage, famine, blight',
  ],
  [
    'Too many days passed',
    'What to do',
    '/help?guide=dm#downtime',
    'undo days, undo downtime, undo time, go back a day, take back a day, wrong day, set the day, rewind',
  ],
  [
    'Undo a purchase',
    'Review Reports → Full activity',
    '/features/reports#full-activity',
    'undo, reverse, void, mistake, correct, refund, transaction, ledger, history',
  ],
  [
    'Download the ledger as CSV',
    'Review Reports → Full activity',
    '/features/reports#full-activity',
    'export, csv, excel, spreadsheet',
  ],
  printSheet,
  ['Print a shop’s goods', 'Market → a shop → Share as PDF', '/market', 'price list, paper'],
  [
    'Plan a journey',
    'Maps → Plan journey',
    '/maps?plan=party',
    'journey, travel time, travel days, route, distance, miles, how far, speed, pace, wagon, caravan',
  ],
  [
    'Player display',
    'Maps → Map settings → Players & display',
    '/maps?plan=display',
    'tv, television, second screen, big screen, cast, chromecast, monitor, projector, beamer',
  ],
  ['Light or dark look', 'Settings → Colors', '/settings#appearance', look],
  ['Prices in dollars', 'Settings → Display', '/settings#appearance', 'dollar, modern money, estimates'],
  ...everybodysTasks,
]

/**
 * Some rows repeat a DM's label with another hint, since players reach the place by another way:
 * the pool is under "Party" for the DM and under "Inventory" here. The search words may differ as
 * well, so a change to one role's row has to be considered for the other. Words like "change
 * character" belong to leaving the room here, and to releasing a character in the DM's list.
 */
const playerTasks: readonly Action[] = [
  ['Treasure pool', 'Inventory → Pool', '/party?section=pool', 'hoard, chest, loot, pool, treasure, need or greed'],
  [
    'Leave the room',
    'Campaign → Room',
    '/share?tab=room',
    'leave, quit, exit, leave campaign, other character, change character, swap characters, delete, remove',
  ],
  backup,
  printSheet,
  ['Light or dark look', 'Settings & Management → Appearance', '/?view=home#management', look],
  ...everybodysTasks,
]

/**
 * `isPlaying` matters for the DM alone; for players both values give the same entries. Each call
 * returns a new array of new objects, so a caller that compares by reference has to keep the
 * result.
 */
export function actionEntries(dm: boolean, isPlaying: boolean): PaletteEntry[] {
  return toEntries(dm ? dmActions(isPlaying) : playerActions)
}

/**
 * Kept apart from the actions, so a caller can treat the two groups differently, although the
 * entries of both carry the group name "Actions". Within one role no label occurs in both, so the
 * two results can be joined without equal ids.
 */
export function taskEntries(dm: boolean): PaletteEntry[] {
  return toEntries(dm ? dmTasks : playerTasks)
}

/**
 * The order of the tuples is kept. Labels must be unique within a role, because the id is made
 * from nothing else: two rows called "Roll dice" would both become `action:Roll dice`. Renaming a
 * row therefore changes its id too.
 */
function toEntries(actions: readonly Action[]): PaletteEntry[] {
  // The search words are passed on as one comma-separated text, not split here. Spreading
  // `undefined` adds nothing, so an entry without a callback has no `opens` property at all,
  // rather than one set to `undefined`.
  return actions.map(([label, hint, href, called, opens]) => ({
    id: `action:${label}`,
    group: 'Actions',
    label,
    hint,
    href,
    called,
    ...(opens && { opens }),
  }))
}
