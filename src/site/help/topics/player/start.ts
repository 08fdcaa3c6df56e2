import type { HelpGroup } from '../../help-topic.ts'

export const start: HelpGroup = {
  id: 'start',
  title: 'Start here',
  topics: [
    {
      id: 'new-name',
      title: 'Name and web address',
      paragraphs: [
        'The application is called Coinreckoner. Open it at the address in your DM’s invitation: that one is right.',
        'If you have an old bookmark, use a new invitation from your DM instead. A seat that you took at another address isn’t there at this one.',
      ],
      links: [['Campaign', '/share']],
    },
    {
      id: 'first-campaign',
      title: 'Join your party',
      paragraphs: [
        'Your DM sends you a link or a code. Open the link, or choose “Join a room” and type the code. Then choose your character, write your name and press “Join room”. You don’t need an account.',
        'No character to choose? Ask your DM to add one for you or to free one, then try again.',
        'Without an account, your seat is in this browser only. Sign in and save the campaign under My account if you want to go on from another device.',
      ],
      links: [
        ['Campaign', '/share'],
        ['My account', '/account'],
      ],
    },
    {
      id: 'multiple-windows',
      title: 'Tabs and windows',
      paragraphs: [
        'You can have your sheet in one tab and the map in another. Hold Ctrl (⌘ on a Mac) while you press a menu link to open it in a new tab.',
        'Open the second tab in the same browser: another browser doesn’t know your seat.',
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
      paragraphs: [
        '“Home” has your character, what happened while you were away, and under “Your services” the ways to bank, quests and the rest.',
        'The menu leads to “Party & inventory”, “Campaign” with the chat, the Market, the Library and the Maps. On a phone it stands at the bottom.',
        'Looks, dice and notifications are under “Settings & Management” in the header. This guide is there as well, and behind “Help” on your home page.',
      ],
      links: [
        ['Home', '/?view=home'],
        ['Settings & Management', '/?view=home#management'],
        ['Library', '/library'],
      ],
    },
  ],
}
