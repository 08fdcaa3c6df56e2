/*
 * Tells how a group shares a campaign, from play modes and rooms to chat, reports and what players
 * may see. It is static data with two shapes of card. A major card has a summary and details to
 * unfold, a minor one a single text, so choosing a search result opens the first kind and merely
 * moves the focus to the second.
 */
import type { FeatureArea } from '../feature-area.ts'

/**
 * Chip and title read the same here but serve apart: the chip labels the tab, and the title stands
 * after “in” in a search result. The test expects 5 major cards with 1 marked dm and 9 minor ones
 * with 4, so players see 4 + 5 = 9 and “DM tools” leaves 1 + 4 = 5. A help topic is a plain string
 * to the compiler, which won't notice a misspelled one, whereas shots must fit the type
 * ProductShotName.
 */
export const together: FeatureArea = {
  id: 'together',
  chip: 'Play together',
  title: 'Play together',
  lead: 'Around one table or far apart, with the same campaign on every device.',
  shots: ['room'],
  major: [
    {
      title: 'Three play modes',
      summary: 'Play on the DM’s device, all at once online, or in turns.',
      details: [
        'Local: the DM’s own campaign, which needs no connection.',
        'Live: everyone can make changes at the same time.',
        'Turn-based: one person makes changes, then submits them and ends the turn.',
      ],
      help: 'modes',
    },
    {
      title: 'Rooms and invitations',
      summary: 'Send a link or a code, and players choose their characters.',
      details: [
        'Players can join as guests, without an account.',
        'Make a new invitation, and the old link stops working.',
      ],
      help: 'modes',
    },
    {
      title: 'Chat and alerts',
      summary: 'Write to the whole party, or to one of them.',
      details: [
        'The DM can read every conversation, those between players too.',
        'Without a connection, messages wait and are sent later.',
        'Your browser can tell you of messages and turns.',
      ],
      help: 'notifications',
    },
    {
      title: 'Room control',
      summary: 'Decide who is in the room and what they may do.',
      details: [
        'Release a character for somebody else, or send somebody away.',
        'End play and leave the room open for reading.',
      ],
      help: 'permissions',
      dm: true,
    },
    {
      title: 'Journal and session reports',
      summary: 'Write your story beside the records of each session.',
      details: [
        'An entry is for the party, for one player or for the DM.',
        'Attach the report of a session, and read both together.',
      ],
    },
  ],
  minor: [
    { title: 'Shared roll history', text: 'Everybody in the campaign can read the rolls made in it.' },
    { title: 'Session recaps', text: 'The DM edits a ready draft and shares it with the party.', help: 'downtime' },
    {
      title: 'Preview as player',
      text: 'See the app as one of your players does.',
      help: 'preview-as-player',
      dm: true,
    },
    {
      title: 'What players can see',
      text: 'Every setting that hides or shows something, in one place.',
      help: 'visibility-center',
      dm: true,
    },
    {
      title: 'Connection & recovery',
      text: 'See what still waits to be sent, and save it as a file.',
      help: 'recovery',
    },
    { title: 'Party fund access', text: 'Choose who may spend the party’s money.', dm: true },
    { title: 'Campaign password', text: 'Ask for it before a device becomes the DM’s.', dm: true },
    {
      title: 'Multiple campaigns',
      text: 'Each campaign has its own characters, money and shops.',
      help: 'first-campaign',
    },
    {
      title: 'Find a group',
      text: 'Look for players or for a table, with a profile you control.',
      help: 'find-a-group',
    },
  ],
}
