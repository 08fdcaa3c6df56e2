/** Something that the server keeps about people, and the tables of its database in which it does. */
export interface StoredData {
  name: string
  text: string
  tables: readonly string[]
}

export const storedData: readonly StoredData[] = [
  {
    name: 'Your account',
    text: 'Your name, your email address and when you signed up. Your password and your recovery key are kept only as secure hashes: nobody can read them.',
    tables: ['user', 'account', 'recoveryKey'],
  },
  {
    name: 'Your profile',
    text: 'If you fill it in: an introduction, a portrait, a contact email for the staff, and whether you would like announcements. Also when you were last online, which you and the staff can see, and your shortcuts on the Desk.',
    tables: ['memberProfile', 'deskShortcuts'],
  },
  {
    name: 'Your community profile',
    text: 'If you turn it on: a handle, whether you are a DM or a player, your games, time zone and usual play times, a Discord user name if you like, and a looking-for-group note. You choose who sees it: nobody, which is how it begins, signed-in members, or everyone including search engines. It is shown with your display name, picture and introduction, and never with an email address. What members report about a profile is kept for the staff.',
    tables: ['communityProfile', 'communityReport'],
  },
  {
    name: 'Sign-in sessions',
    text: 'The IP address and the browser description that each one started from. A session lasts at most 30 days. The home-screen widget of the site’s owner has one of its own, for up to a year.',
    tables: ['session', 'widgetSession'],
  },
  {
    name: 'Characters and encounters',
    text: 'Those that you keep with your account: their sheets, portraits, changes and dice rolls, and your requests to bring a character into a campaign.',
    tables: [
      'savedCharacter',
      'accountCharacter',
      'accountChange',
      'accountRoll',
      'characterImport',
      'encounter',
      'encounterRoll',
      'encounterSave',
    ],
  },
  {
    name: 'Shared campaigns',
    text: 'Campaigns that you host or join, as a guest too, with the names at the table, characters, funds, inventory, maps, images, chat, dice rolls and ended sessions. The DM can read all of the chat, also what players write to each other. Shared campaigns are deleted when their DM deletes them, or when they are closed and in nobody’s library any more.',
    tables: [
      'membership',
      'room',
      'seat',
      'seatDraft',
      'readMarks',
      'unsentTurn',
      'unsentCommand',
      'batchReceipt',
      'commandReceipt',
      'campaignRecord',
      'longText',
      'roomImage',
      'mapAsset',
      'mapAssetPart',
      'mapPing',
      'endedSession',
      'rollCount',
      'characterRoll',
      'roomTotals',
      'sessionMoney',
    ],
  },
  {
    name: 'Cloud backups',
    text: 'Up to three copies of a campaign, with the files of its maps, until you delete them.',
    tables: ['accountCopy', 'accountCopyPart', 'accountCopyMedia', 'restoredRoom'],
  },
  {
    name: 'Bug reports',
    text: 'Your message and our answers. Technical details come along only when you add them: app version, platform, browser and screen size, which you see before you send them.',
    tables: ['bugReport', 'bugReportUpdate'],
  },
  {
    name: 'Staff notes',
    text: 'When the staff warns, restricts or helps an account: what was done, when, by whom and why.',
    tables: ['moderation'],
  },
  {
    name: 'How the service is doing',
    text: 'How many requests arrive and how many fail, never whose. The log of faults says what failed in the program, without email addresses. Notes about running the service say who of the staff wrote them.',
    tables: [
      'monitorCounter',
      'monitorMinute',
      'monitorCheck',
      'monitorProblem',
      'monitorEntry',
      'monitorLog',
      'monitorRetirement',
      'monitorSettings',
      'monitorTaskEvent',
      'monitorReport',
    ],
  },
]

/** What is kept for a short while against guessing and abuse. */
export const securityData: readonly StoredData[] = [
  {
    name: 'Requests',
    text: 'How many come from a network, counted by a hashed form of its IP address. The count is deleted within an hour of disuse.',
    tables: ['requestCount'],
  },
  {
    name: 'Failed sign-ins',
    text: 'Counted by a hashed form of the email address, and deleted a day after the last attempt, once any wait has ended.',
    tables: ['wrongGuess'],
  },
]

/** Tables that hold nothing about people. Signing in has the last one, and we never use it. */
export const tablesWithoutPeople = ['serverSecret', 'siteSettings', 'verification']
