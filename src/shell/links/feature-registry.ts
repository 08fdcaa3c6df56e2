import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'

export interface FeatureEntry {
  title: string
  /** What players see instead. */
  playerTitle?: string
  /** The part of the application that it belongs to; stands above its title. */
  section: string
  /** Its emblem among the pins of the Desk. */
  icon: NavigationIcon
  /** Stands for it wherever else it is listed. */
  emblem: NavigationIcon
  /** What it is for, in a few words. Without them, `feature-summary.ts` has to count what is in it. */
  summary?: string
  /** What else people call it when they look for it, separated by commas. */
  called: string
  /** Whose next step stands beside its title. It comes with the screen, and its place is kept until then. */
  step?: 'everyone' | 'dm'
  /** For the DM alone: players have no links to it, and get a notice in its place. */
  dm?: true
}

/** The feature screens below /features/, in the order in which menus list them. */
export const featureRegistry = {
  economy: {
    title: 'Trade Exchanges',
    section: 'Shops & trade',
    icon: 'store',
    emblem: 'Exchange',
    called: 'commodities, trade goods, bulk goods, season, cargo, exchange',
    summary: 'Regional trade goods & seasonal supply and demand',
  },
  npcs: {
    title: 'People & NPCs',
    section: 'World',
    icon: 'users',
    emblem: 'People',
    called: 'npc, people, villagers, innkeeper, shopkeeper, talk, conversation, villain, blacksmith, crafting, brewing',
    summary: 'Location encounters & NPC conversations',
    step: 'dm',
  },
  trading: {
    title: 'Trading & Barter',
    section: 'Shops & trade',
    icon: 'coins',
    emblem: 'Barter',
    called: 'barter, trade, swap, exchange items, haggle, offer',
    summary: 'Reviewed offers & property deeds',
    step: 'everyone',
  },
  time: {
    title: 'Session Time',
    section: 'Time & downtime',
    icon: 'scroll',
    emblem: 'Time',
    called: 'clock, hours, rest, long rest, short rest, sleep, night, pass time, time of day',
    summary: 'Advance the session clock & award rests',
    dm: true,
  },
  bank: {
    title: 'Bank',
    section: 'Money',
    icon: 'coins',
    emblem: 'Bank',
    called: 'loan, loans, debt, borrow, lend, owe, who owes, credit, interest',
  },
  finances: {
    title: 'My Finances',
    section: 'Money',
    icon: 'coins',
    emblem: 'coins',
    called: 'income, spending, debts, dues, money history, transactions',
  },
  downtime: {
    title: 'Time & downtime',
    section: 'Time & downtime',
    icon: 'scroll',
    emblem: 'Time',
    called: 'downtime, calendar, date, day, days, week, pass days, training, learn, lessons, wait',
  },
  financial: {
    title: 'Financial Settings',
    section: 'Money',
    icon: 'coins',
    emblem: 'Payment',
    called: 'currency, price modifiers, taxes, wages, salary, rent, inflation, markup',
    summary: 'Economic settings & recurring agreements',
    dm: true,
  },
  properties: {
    title: 'Property Management',
    section: 'Money',
    icon: 'store',
    emblem: 'Deed',
    called: 'house, ship, boat, crew, voyage, castle, inn, stronghold, base, deed, land, staff, storage',
  },
  reports: {
    title: 'Review Reports',
    section: 'Records',
    icon: 'book',
    emblem: 'Book',
    called: 'ledger, activity, log, history, statistics, transactions, session report',
    summary: 'Sessions, activity & financial analysis',
    dm: true,
  },
  review: {
    title: 'Review Inbox',
    section: 'Records',
    icon: 'gift',
    emblem: 'Handover',
    called: 'approve, approvals, requests, pending, deny',
    summary: 'Financial requests & character imports',
    dm: true,
  },
  journal: {
    title: 'Journal',
    section: 'World',
    icon: 'scroll',
    emblem: 'Turn',
    called: 'notes, diary, log, session notes, recap, story, letter',
  },
  quests: {
    title: 'Quests',
    playerTitle: 'Quest log',
    section: 'World',
    icon: 'scroll',
    emblem: 'scroll',
    called: 'quest, quest log, mission, missions, objective, task, todo, to-do, checklist, adventure hook',
  },
  factions: {
    title: 'Factions',
    section: 'World',
    icon: 'users',
    emblem: 'Factions',
    called: 'renown, favor, reputation, guild, standing',
    summary: 'Renown, Favor and faction prices',
    step: 'dm',
  },
  shops: {
    title: 'Shop schedules',
    section: 'Shops & trade',
    icon: 'store',
    emblem: 'store',
    called: 'opening hours, restock, schedule, closed shops',
    summary: 'Shop availability & restocking',
    dm: true,
  },
  music: {
    title: 'Music & Ambience',
    section: 'Table',
    icon: 'book',
    emblem: 'Music',
    called: 'music, ambience, sound, soundtrack, soundboard, playlist, audio, loudspeaker',
    summary: 'Device playlists, playback & audio credits',
    dm: true,
  },
  visibility: {
    title: 'What players can see',
    section: 'Players & permissions',
    icon: 'users',
    emblem: 'Sight',
    called: 'hide, hidden, secret, reveal, permissions',
    summary: 'Every player-visibility setting, hidden counts & preview',
    dm: true,
  },
} as const satisfies Record<string, FeatureEntry>

export type FeatureId = keyof typeof featureRegistry

export function isFeatureId(id: string | undefined): id is FeatureId {
  return id !== undefined && Object.hasOwn(featureRegistry, id)
}

export function featureTitle(id: FeatureId, dm: boolean): string {
  const entry: FeatureEntry = featureRegistry[id]
  return (!dm && entry.playerTitle) || entry.title
}
