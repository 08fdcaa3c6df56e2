import { openSessionSheet } from '../session/sheet-state.ts'
import type { PaletteEntry } from './palette-entry.ts'

type Action = [label: string, hint: string, href: string, keywords: string, opens?: () => void]

/** An action joins with the screen that carries it out at its address. */
function dmActions(isPlaying: boolean): Action[] {
  return [
    ['Award loot', 'Loot review in Encounters', '/encounters?review=1', 'treasure encounter reward'],
    ['Add loot', 'Party → Add loot', '/party?action=add', 'item coins give holding'],
    isPlaying
      ? ['End session', 'Desk → session controls', '/?view=home#sessions', 'end start next session', openSessionSheet]
      : ['Start session', 'Desk → session controls', '/?view=home#sessions', 'begin new session', openSessionSheet],
    ['Advance 8 h', 'Session Time, 8 hours entered', '/features/time?hours=8', 'time rest long rest clock advance'],
    ['New quest', 'Quests → New quest', '/features/quests?quest=new', 'quest objective'],
    ['Review Inbox', 'Approve or deny requests', '/features/review', 'approve pending requests'],
    ['Give to a player', 'Party → Give', '/party?action=give', 'coins item transfer'],
    ['Split the party', 'Party → Split the party', '/party?action=split-party', 'groups'],
    ['Split coins', 'Party → Split coins', '/party?action=split', 'share money loot'],
    ['Record a payment', 'Party → Payment', '/party?action=pay', 'pay spend coins'],
    ['Customize shortcuts', 'Desk → Pinned', '/?view=home&customize=1#saved-shortcuts', 'pins pinned desk edit'],
    ['Invite players', 'Multiplayer → Room', '/share?tab=room', 'invite link host'],
    [
      'Preview as player',
      'Party → Preview as player (read-only)',
      '/party?preview=1',
      'view as player check hidden seat',
    ],
    [
      'What players can see',
      'Visibility settings, hidden counts & preview',
      '/features/visibility',
      'visibility hidden reveal secret dm only fog black market',
    ],
  ]
}

const playerActions: Action[] = [
  ['Give to a player', 'Inventory → Give', '/party?action=give', 'coins item transfer'],
  ['Request a payment', 'Bank', '/features/bank#request-payment', 'pay spend coins'],
  ['Open my character sheet', 'Character sheet', '/?view=sheet', 'sheet'],
  ['Roll dice', 'Character → Dice', '/characters#dice', 'roll d20'],
  ['Open quest log', 'Quest log', '/features/quests', 'quests'],
]

const backup: Action = [
  'Back up or restore',
  'Settings → Device backups',
  '/settings#backups',
  'backup save copy export import file',
]
const printSheet: Action = [
  'Print a character sheet',
  'Character sheet → your browser’s Print',
  '/characters',
  'paper pdf',
]
const look = 'theme appearance mode colors bright night'

/** What is looked for by name, since it stands within a screen that is called something else. */
const dmTasks: readonly Action[] = [
  backup,
  [
    'Character locations & downtime',
    'Party → Characters',
    '/party?section=characters&placement=anybody',
    'placement move place npc companion away',
  ],
  ['Import a character', 'Character sheets → Import', '/characters', 'pdf json picture'],
  ['Roll dice', 'Character → Dice', '/characters#dice', 'roll d20'],
  ['Import a PDF book', 'Library → Books', '/books', 'rulebook'],
  ['Import a resource pack', 'Library → Resource packs', '/library#resource-packs', 'json creatures items'],
  [
    'Undo a purchase',
    'Review Reports → Full activity',
    '/features/reports#full-activity',
    'reverse void mistake correct transaction',
  ],
  [
    'Download the ledger as CSV',
    'Review Reports → Full activity',
    '/features/reports#full-activity',
    'export spreadsheet table',
  ],
  printSheet,
  ['Print a shop’s goods', 'Market → a shop → Share as PDF', '/market', 'price list paper'],
  ['Player display', 'Maps → Map settings → Players & display', '/maps', 'tv television second screen cast monitor'],
  ['Light or dark look', 'Settings → Colors', '/settings#appearance', look],
]

const playerTasks: readonly Action[] = [
  backup,
  printSheet,
  ['Light or dark look', 'Settings & Management → Appearance', '/?view=home#management', look],
]

export function actionEntries(dm: boolean, isPlaying: boolean): PaletteEntry[] {
  return toEntries(dm ? dmActions(isPlaying) : playerActions)
}

export function taskEntries(dm: boolean): PaletteEntry[] {
  return toEntries(dm ? dmTasks : playerTasks)
}

function toEntries(actions: readonly Action[]): PaletteEntry[] {
  return actions.map(([label, hint, href, keywords, opens]) => ({
    id: `action:${label}`,
    group: 'Actions',
    label,
    hint,
    href,
    keywords,
    ...(opens && { opens }),
  }))
}
