/** What a page says of itself, in the served HTML and in the running application alike. */
export interface PageHead {
  title: string
  description: string
  /** Pages that search engines should leave alone. */
  robots?: 'noindex'
}

/** The places of the menu; `frame/nav-items.ts` says what they are called. */
export type MenuPlace = 'home' | 'encounters' | 'party' | 'campaign' | 'market' | 'library' | 'maps'

/**
 * What stands between an address and its screen: nothing for the website, the gates for all that shows a campaign. The
 * player display is a window of its own that another one drives.
 */
type PageOfKind =
  | { kind: 'public' | 'account' | 'player-display' }
  | {
      kind: 'campaign'
      /** What the menu marks while it is open. */
      menu: MenuPlace | null
      playerMenu?: MenuPlace
      /** Players get no link to it. Its screen says itself what they find at its address, as with `DmOnlyNotice`. */
      dm?: true
    }

export type Page = PageOfKind & {
  /** What the application calls it. */
  title: string
  /** What players read instead. */
  playerTitle?: string
  /** Without one it has the application's. */
  head?: PageHead
  /** No button leads back there. */
  noWayBack?: true
}

export const appDescription =
  'Manage tabletop campaigns with character sheets, shared funds, inventory, shops, encounters, and DM-approved downtime finances. Play locally or in shared rooms, with account-owned campaigns, guest invitations and backups.'

/** The same for somebody who plays. */
export const playerDescription =
  'Play your assigned character, manage permitted inventory and requests, read shared records, and stay connected to your party.'

/**
 * Every page by its path; a step that begins with `$` stands for anything. The server answers any other path with "not
 * found". Titles, the way back, the second pane and the menu all read it, and the type check asks for each route's.
 */
export const pages = {
  '/': { kind: 'campaign', title: 'Desk', playerTitle: 'Home', menu: 'home' },
  '/party': { kind: 'campaign', title: 'Party', playerTitle: 'Party & inventory', menu: 'party' },
  '/characters': { kind: 'campaign', title: 'Character', menu: 'party', playerMenu: 'home' },
  '/share': { kind: 'campaign', title: 'Campaign', menu: 'campaign' },
  '/market': { kind: 'campaign', title: 'Market', menu: 'market' },
  '/shop/$shopId': { kind: 'campaign', title: 'Shop', menu: 'market' },
  '/maps': { kind: 'campaign', title: 'Maps', menu: 'maps' },
  '/player-display': { kind: 'player-display', title: 'Player display', noWayBack: true },
  '/encounters': { kind: 'campaign', title: 'Encounters', menu: 'encounters', dm: true },
  // Each feature has its own title (`feature-registry.ts`). Under another name there is none, and home is offered.
  '/features/$feature': { kind: 'campaign', title: 'Home', menu: null },
  '/settings': { kind: 'campaign', title: 'Settings', menu: null },
  '/library': { kind: 'campaign', title: 'Library', menu: 'library' },
  '/catalog': { kind: 'campaign', title: 'Catalog', menu: 'library' },
  '/books': { kind: 'campaign', title: 'Books', menu: 'library' },
  '/book/$bookId': { kind: 'campaign', title: 'Book', menu: 'library' },
  '/read/$articleId': { kind: 'campaign', title: 'Reading', menu: 'library' },
  '/favorites': { kind: 'campaign', title: 'Favorites', menu: 'library' },
  '/account': {
    kind: 'account',
    title: 'Account',
    head: {
      title: 'My account · Coinreckoner',
      description:
        'Sign in or create a free Coinreckoner account to keep campaigns, characters and backups, and to run shared rooms.',
    },
  },
  '/welcome': {
    kind: 'public',
    title: 'Website',
    head: {
      title: 'Coinreckoner — free D&D coin reckoner and campaign ledger',
      description:
        'Split loot fairly and run your whole tabletop campaign: party funds, character sheets, shops, maps and encounters. 100% free, in your browser.',
    },
  },
  '/features': {
    kind: 'public',
    title: 'Features',
    head: {
      title: 'Features for DMs and players · Coinreckoner',
      description:
        'Loot splits, party funds, character sheets, shops and trade, maps with fog of war, encounters, downtime and live rooms: everything Coinreckoner does.',
    },
  },
  '/downloads': {
    kind: 'public',
    title: 'Downloads',
    head: {
      title: 'Play Coinreckoner in your browser',
      description:
        'Play in your browser, on a computer or a phone: free, always up to date and with nothing to install.',
    },
  },
  '/updates': {
    kind: 'public',
    title: 'Changelog',
    head: {
      title: 'Changelog · Coinreckoner',
      description: 'Every Coinreckoner release, newest first: new features, improvements and fixes.',
    },
  },
  '/help': {
    kind: 'public',
    title: 'Help',
    head: {
      title: 'Help and guides · Coinreckoner',
      description:
        'Guides for Dungeon Masters and players: setting up a campaign, splitting loot, shops, maps, encounters, backups and joining a shared room.',
    },
  },
  '/resources': {
    kind: 'public',
    title: 'Resources',
    head: {
      title: 'Resources and credits · Coinreckoner',
      description: 'The open game content, sounds, fonts and art Coinreckoner uses, with their sources and licenses.',
    },
  },
  '/donate': {
    kind: 'public',
    title: 'Donate',
    head: {
      title: 'Support Coinreckoner',
      description:
        'Coinreckoner is 100% free, supported by donations. Chip in to help cover hosting and keep it free for every table.',
    },
  },
  '/community': {
    kind: 'public',
    title: 'Community',
    noWayBack: true,
    head: {
      title: 'Find a D&D group or players · Coinreckoner',
      description:
        'The Coinreckoner Looking for Group directory: Dungeon Masters looking for players and players looking for a table, by game, role and time zone.',
    },
  },
  '/privacy': {
    kind: 'public',
    title: 'Privacy',
    noWayBack: true,
    head: {
      title: 'Privacy · Coinreckoner',
      description:
        'What Coinreckoner stores, where and for how long: no ads, no trackers, campaigns on your device unless you share them, and how to delete your account.',
    },
  },
  '/community/$handle': {
    kind: 'public',
    title: 'Community',
    noWayBack: true,
    head: { title: 'Community profile · Coinreckoner', description: appDescription },
  },
} as const satisfies Record<string, Page>

type PagePath = keyof typeof pages

/** What some say instead once the Android app is out. */
const headsWithAndroidApp: Partial<Record<PagePath, PageHead>> = {
  '/welcome': {
    ...pages['/welcome'].head,
    description:
      'Split loot fairly and run your whole tabletop campaign: party funds, character sheets, shops, maps and encounters. 100% free, in your browser and on Android.',
  },
  '/downloads': {
    title: 'Download Coinreckoner for Android or play in your browser',
    description:
      'Play in your browser on a computer or phone, or install the free signed Android app. Latest version, checksum and install guide.',
  },
  '/updates': {
    ...pages['/updates'].head,
    description:
      'Every Coinreckoner release, newest first: new features, improvements and fixes for the website and the Android app.',
  },
}

const appHead: PageHead = { title: 'Coinreckoner', description: appDescription }

export const notFoundHead: PageHead = {
  title: 'Page not found · Coinreckoner',
  description: appDescription,
  robots: 'noindex',
}

const paths = Object.keys(pages) as PagePath[]

/** Which page has an address, or undefined where there is none. */
export function pagePathAt(address: string): PagePath | undefined {
  const steps = withoutLastSlash(address).split('/')
  return paths.find((path) => {
    const expected = path.split('/')
    return (
      expected.length === steps.length &&
      expected.every((step, index) => (step.startsWith('$') ? steps[index] !== '' : step === steps[index]))
    )
  })
}

/** Phones begin with a capital what somebody types from a picture or a note, and only a record's own name needs its capitals. */
export function typedAddress(address: string): string {
  const meant = address.replace(/^\/(?:features\/)?[^/]+/i, (page) => page.toLowerCase())
  return pagePathAt(meant) ? meant : address
}

export function pageAt(address: string): Page | undefined {
  const path = pagePathAt(address)
  return path && pages[path]
}

/** The head of the page at an address, or undefined where there is none. */
export function pageHeadAt(address: string, hasAndroidApp = false): PageHead | undefined {
  const path = pagePathAt(address)
  if (path === undefined) return undefined
  const page: Page = pages[path]
  return (hasAndroidApp && headsWithAndroidApp[path]) || (page.head ?? appHead)
}

/** The address as pages compare it: one slash at its end changes nothing. */
export function withoutLastSlash(address: string): string {
  return address.length > 1 && address.endsWith('/') ? address.slice(0, -1) : address
}

/** Whether an address belongs to the website, which opens without a campaign. */
export function isPublicPage(address: string): boolean {
  return pageAt(address)?.kind === 'public'
}
