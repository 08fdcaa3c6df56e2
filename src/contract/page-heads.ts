/** What a page says of itself, in the served HTML and in the running application alike. */
export interface PageHead {
  title: string
  description: string
  /** Pages that search engines should leave alone. */
  robots?: 'noindex'
}

/**
 * One text for three uses: the application's own pages, community profiles and the "not found"
 * page all take it, so a change here shows in each of them.
 */
export const appDescription =
  'Manage tabletop campaigns with character sheets, shared funds, inventory, shops, encounters, and DM-approved downtime finances. Play locally or in shared rooms, with account-owned campaigns, guest invitations and backups.'

/** The same for somebody who plays. */
export const playerDescription =
  'Play your assigned character, manage permitted inventory and requests, read shared records, and stay connected to your party.'

/** The pages of the website, which need no campaign. */
export const publicPageHeads = {
  '/welcome': {
    title: 'Coinreckoner — free D&D coin reckoner and campaign ledger',
    description:
      'Split loot fairly and run your whole tabletop campaign: party funds, character sheets, shops, maps and encounters. 100% free, in your browser.',
  },
  '/features': {
    title: 'Features for DMs and players · Coinreckoner',
    description:
      'Loot splits, party funds, character sheets, shops and trade, maps with fog of war, encounters, downtime and live rooms: everything Coinreckoner does.',
  },
  '/downloads': {
    title: 'Play Coinreckoner in your browser',
    description: 'Play in your browser, on a computer or a phone: free, always up to date and with nothing to install.',
  },
  '/updates': {
    title: 'Changelog · Coinreckoner',
    description: 'Every Coinreckoner release, newest first: new features, improvements and fixes.',
  },
  '/help': {
    title: 'Help and guides · Coinreckoner',
    description:
      'Guides for Dungeon Masters and players: setting up a campaign, splitting loot, shops, maps, encounters, backups and joining a shared room.',
  },
  '/resources': {
    title: 'Resources and credits · Coinreckoner',
    description: 'The open game content, sounds, fonts and art Coinreckoner uses, with their sources and licenses.',
  },
  '/donate': {
    title: 'Support Coinreckoner',
    description:
      'Coinreckoner is 100% free, supported by donations. Chip in to help cover hosting and keep it free for every table.',
  },
  '/community': {
    title: 'Find a D&D group or players · Coinreckoner',
    description:
      'The Coinreckoner Looking for Group directory: Dungeon Masters looking for players and players looking for a table, by game, role and time zone.',
  },
  '/privacy': {
    title: 'Privacy · Coinreckoner',
    description:
      'What Coinreckoner stores, where and for how long: no ads, no trackers, campaigns on your device unless you share them, and how to delete your account.',
  },
} as const satisfies Record<string, PageHead>

/** What these say instead once the Android app is out. */
const headsWithAndroidApp: Partial<Record<string, PageHead>> = {
  '/welcome': {
    ...publicPageHeads['/welcome'],
    description:
      'Split loot fairly and run your whole tabletop campaign: party funds, character sheets, shops, maps and encounters. 100% free, in your browser and on Android.',
  },
  '/downloads': {
    title: 'Download Coinreckoner for Android or play in your browser',
    description:
      'Play in your browser on a computer or phone, or install the free signed Android app. Latest version, checksum and install guide.',
  },
  '/updates': {
    ...publicPageHeads['/updates'],
    description:
      'Every Coinreckoner release, newest first: new features, improvements and fixes for the website and the Android app.',
  },
}

/**
 * A single object that every path in `appPaths` shares, so nobody may change it for one page
 * alone.
 */
const appPage: PageHead = { title: 'Coinreckoner', description: appDescription }

/**
 * An application path needs a line here or an entry of its own in `pageHeads`; otherwise
 * `pageHeadAt` returns undefined for it. `/features/$feature` has two steps and so doesn't collide
 * with the website's `/features`.
 */
const appPaths = [
  '/',
  '/party',
  '/characters',
  '/share',
  '/market',
  '/shop/$shopId',
  '/maps',
  '/player-display',
  '/encounters',
  '/features/$feature',
  '/settings',
  '/library',
  '/catalog',
  '/books',
  '/book/$bookId',
  '/read/$articleId',
  '/favorites',
]

/** Every path with its head; a step that begins with `$` stands for anything. */
export const pageHeads: Readonly<Record<string, PageHead>> = {
  ...publicPageHeads,
  '/community/$handle': {
    title: 'Community profile · Coinreckoner',
    description: appDescription,
  },
  '/account': {
    title: 'My account · Coinreckoner',
    description:
      'Sign in or create a free Coinreckoner account to keep campaigns, characters and backups, and to run shared rooms.',
  },
  ...Object.fromEntries(appPaths.map((path) => [path, appPage])),
}

/**
 * It stands outside `pageHeads`, so no path leads to it: `pageHeadAt` returns undefined, and its
 * caller has to choose this head.
 */
export const notFoundHead: PageHead = {
  title: 'Page not found · Coinreckoner',
  description: appDescription,
  robots: 'noindex',
}

/** The head of the page at a path, or undefined where there is none. */
export function pageHeadAt(path: string, hasAndroidApp = false): PageHead | undefined {
  // Empty steps are gone here: `/party`, `/party/` and `//party` all give `['party']`, and `/`
  // gives an empty list. Letter case counts, and a query would stay part of the last step.
  const steps = stepsOf(path)
  // The first pattern that fits wins, in the order of the keys. No two fit the same path now; a
  // new one with `$` would hide a fixed path of the same length that comes after it.
  const match = Object.keys(pageHeads).find((pattern) => {
    const expected = stepsOf(pattern)
    // The lengths must be compared as well: `every` is true for an empty list, so the pattern `/`
    // would otherwise fit any path. For `/shop/12`, `shop` equals `shop` and `$shopId` accepts
    // `12`.
    return (
      expected.length === steps.length && expected.every((step, index) => step.startsWith('$') || step === steps[index])
    )
  })
  if (match === undefined) return undefined
  // Both tables are read by the pattern found, not by the path given. With the Android app,
  // `/downloads` gets its other head, while `/help` has none there and falls back to `pageHeads`.
  return (hasAndroidApp && headsWithAndroidApp[match]) || pageHeads[match]
}

/** The path as pages compare it: one slash at its end changes nothing. */
export function withoutLastSlash(path: string): string {
  // The check of the length keeps `/` from becoming an empty text. Only one slash goes: `/help//`
  // becomes `/help/`.
  return path.length > 1 && path.endsWith('/') ? path.slice(0, -1) : path
}

/** Whether a path belongs to the website, which opens without a campaign. */
export function isPublicPage(path: string): boolean {
  // Profiles are asked for by their prefix, because `/community/$handle` isn't among
  // `publicPageHeads`. `/features` is public, but `/features/` with a name after it belongs to the
  // application.
  return Object.hasOwn(publicPageHeads, withoutLastSlash(path)) || path.startsWith('/community/')
}

/**
 * Paths and patterns must both go through this, so that their steps can be compared by index.
 */
function stepsOf(path: string): string[] {
  return path.split('/').filter(Boolean)
}
