/*
 * Carries the guide's first steps for players: the right address, joining, tabs, the split view
 * and the menus. Nearly all of it is fixed, but one paragraph depends on the application's
 * configured origins, which are read once as the module loads. The topics build on each other,
 * from opening an invitation to keeping the seat it gives and finding one's way around.
 */
import { appOrigins } from '#platform/app-origins.ts'
import type { HelpGroup } from '../../help-topic.ts'

/**
 * Kept apart from the group because it is shown on a condition. It is a single general sentence
 * that names no address, so it fits however many older ones are configured.
 */
const olderAddress =
  'An old bookmark may lead to an older address, where your seat isn’t. Ask your DM for a new invitation and open that.'

/**
 * In the first topic, the spread adds olderAddress when appOrigins.legacy has entries, and
 * otherwise spreads an empty array, which leaves no blank paragraph behind. With none configured
 * the topic has one paragraph; with one or with three it has two, since the length is tested and
 * not looped over. The 1,024 pixels in the split-view topic are written out as text, so a changed
 * layout limit must be copied here by hand. “Join your party” and “Tabs and windows” both explain
 * how a seat is kept, and need to stay in agreement.
 */
export const start: HelpGroup = {
  id: 'start',
  title: 'Start here',
  topics: [
    {
      id: 'new-name',
      title: 'Name and web address',
      paragraphs: [
        'The application is called Coinreckoner. The address in your DM’s invitation is the right one.',
        ...(appOrigins.legacy.length > 0 ? [olderAddress] : []),
      ],
      links: [['Campaign', '/share']],
    },
    {
      id: 'first-campaign',
      title: 'Join your party',
      called: 'join, join code, invitation, start',
      paragraphs: [
        'Your DM sends you a link or a code. Open the link, or choose “Join a room” and paste the code. Then choose your character, write your name and join. You don’t need an account.',
        'No character to choose? Ask your DM to add one for you or to release one, then try again.',
        'You closed the tab? Open the link again in the same browser, last week’s too, and go on as your character there. On another device, your DM has to release your character first.',
        'If you sign in before you join, the same link brings you back to your character at any time. Do so on a computer that is cleared after each use, as in schools: it forgets guests, and with them their private notes.',
      ],
      links: [
        ['Campaign', '/share'],
        ['My account', '/account'],
      ],
    },
    {
      id: 'multiple-windows',
      title: 'Tabs and windows',
      called: 'second device, phone and computer, new tab',
      paragraphs: [
        'Your seat belongs to one tab. If you go on in a new one, the old one gives it up. To see two screens at once, use “Open beside” in the header.',
        'With an account you can have more: open My account in another tab or on another device, and press “Resume” beside the campaign. Both then play the same character.',
      ],
      links: [
        ['Home', '/?view=home'],
        ['Campaign', '/share'],
      ],
    },
    {
      id: 'split-view',
      title: 'Two screens side by side',
      paragraphs: [
        'On a window at least 1,024 pixels wide, “Open beside” in the header puts a second screen on the right: your sheet beside the shop, say. Drag the divider to give one side more room.',
        '“Single screen” closes the right side. Phones show one screen at a time.',
      ],
      links: [
        ['Home', '/?view=home'],
        ['Market', '/market'],
      ],
    },
    {
      id: 'menus',
      title: 'Where everything is',
      called: 'settings, navigation, where is',
      paragraphs: [
        '“Home” has your character, what happened while you were away, and under “Your services” the ways to bank, quests and the rest.',
        'The menu leads to “Party & inventory”, “Campaign” with the chat, the Market, the Library and the Maps. On a phone it is at the bottom.',
        'Looks, dice and notifications are under “Settings & Management”, the gear at the top right. This guide is there as well, and behind “Help” on your home page.',
      ],
      links: [
        ['Home', '/?view=home'],
        ['Settings & Management', '/?view=home#management'],
        ['Library', '/library'],
      ],
    },
  ],
}
