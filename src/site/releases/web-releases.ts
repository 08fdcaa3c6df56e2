/** Whom a change is for, in the order of the changelog. */
export const releaseAudiences = {
  everyone: 'For everyone',
  dm: 'For Dungeon Masters',
  players: 'For players',
  android: 'Android app',
  'behind-the-scenes': 'Behind the scenes',
}

export interface ReleaseChange {
  title: string
  summary: string
  items: readonly string[]
  /** A key of `releaseAudiences`; any other counts as everyone. */
  audience: string
}

/** A link to a record of the release. */
interface ReleaseEvidence {
  label: string
  url: string
}

/** One release of the website and its server. */
export interface ReleaseEntry {
  id: string
  /** Only what is "published" is shown. */
  status: string
  /** The day on which it went live, YYYY-MM-DD. */
  date: string
  /** The published sources. */
  commit: string
  title: string
  summary: string
  improvements: readonly string[]
  evidence: readonly ReleaseEvidence[]
  changes?: readonly ReleaseChange[]
}

/** Oldest first. Whoever puts a draft online gives it its day and its commit, and makes it "published". */
export const webReleases: readonly ReleaseEntry[] = [
  {
    id: '2026-12-24-first-release',
    status: 'draft',
    date: '2026-12-24',
    commit: '',
    title: 'Coinreckoner opens its books',
    summary: 'The first release: a whole campaign in your browser, on your own device or together.',
    improvements: [
      'Split loot among the party, exact to the copper, and see each share before anything moves.',
      'Prepare shops, maps, encounters and quests as the Dungeon Master.',
      'Play your character from its sheet: dice, purse, inventory and requests.',
      'Go on without a connection, and meet in a shared room when you have one.',
    ],
    evidence: [],
  },
]
