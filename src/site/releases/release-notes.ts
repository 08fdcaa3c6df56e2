/** One release of the Android app. */
export interface ReleaseNote {
  version: string
  /** YYYY-MM-DD. */
  date: string
  summary: string
  features: readonly string[]
  improvements: readonly string[]
  fixes: readonly string[]
}

/**
 * Newest first. A note may wait here for its app: nobody sees it before the build's settings name that version as
 * published, and each version that they name needs its note.
 */
export const releaseNotes: readonly ReleaseNote[] = [
  {
    version: '1.20.0',
    date: '2026-12-24',
    summary: 'The first Coinreckoner for Android: your whole campaign on your phone, also without a connection.',
    features: [
      'Split loot among the party, exact to the copper, and see each share before anything moves.',
      'Keep character sheets, party funds and inventories, and roll 3D dice from the sheet.',
      'Buy, sell and haggle in shops whose prices the Dungeon Master controls.',
      'Travel over connected maps with tokens, fog and light.',
      'Prepare encounters, run the initiative and hand out the loot.',
      'Play alone on this phone, or together in a shared room.',
      'Save backups as files, or hand them to another app.',
    ],
    improvements: [],
    fixes: [],
  },
]

/** What people should know before they install a published version, by version. */
export const androidVersionCaveats: Readonly<Partial<Record<string, string>>> = {}
