/*
 * Gives players the guide's texts on sharing a campaign with others: turns, chat, quests,
 * factions, finding a group and who plays which character. It is one constant object without
 * branches, so the same texts are there whatever mode a room is in. That is why the first topic
 * describes Live and Turn-based rooms side by side. The topics also tell readers who can see what
 * they write, which makes them promises as much as instructions. A change in the application's
 * visibility rules therefore calls for a change here.
 */
import type { HelpGroup } from '../../help-topic.ts'

/**
 * The privacy statements differ from topic to topic and shouldn't be merged: the DM can read all
 * chat conversations, a journal page may be opened to the party, and “My notes” in the quest log
 * are hidden even from the DM. In the last topic, “Play another character” and “Choose another
 * character” are two different labels: the first is for moving to another character in the room,
 * the second for a second tab that holds its own. The second appears in two paragraphs, for a
 * shared laptop and for a pet, so a renamed button means editing both. The long “called” list
 * there gathers many unlike situations, from a typo in a name to a dead character, because one
 * topic answers them all. The quest log and faction topics have no such list.
 */
export const sharing: HelpGroup = {
  id: 'sharing',
  title: 'Rooms & people',
  topics: [
    {
      id: 'modes',
      title: 'Live and Turn-based',
      called: 'turn, live, room',
      paragraphs: [
        'In a “Live” room you can act at any time. In a “Turn-based” room you act when it is your turn, then press “Submit changes & end turn”. Until you do, the others don’t see what you did. Only a barter goes out at once, with all that you did before it. Messages and the journal need no turn.',
        'Between sessions the room is there to look at. You can read your sheet, but not buy, roll or write until your DM resumes play.',
      ],
      links: [['Campaign', '/share']],
    },
    {
      id: 'notifications',
      title: 'Chat and alerts',
      called: 'chat, messages, notes, diary, whisper',
      paragraphs: [
        'The chat has one conversation for the whole party and private ones with the DM and with each character. Your DM can read all of them.',
        '“Alerts while the app is open” tells you when somebody writes or your turn comes, only on a secure (https) address. Nothing reaches you once the page is closed.',
        'For what you want to remember, write a page in the “Journal”. Choose whether the party may read it.',
      ],
      links: [
        ['Party chat', '/share?chat=1'],
        ['Journal', '/features/journal'],
        ['Alerts', '/share?tab=notifications'],
      ],
    },
    {
      id: 'quest-log',
      title: 'Quest log',
      paragraphs: [
        'The quest log lists what your character knows of. New steps are marked until you have read them.',
        '“Follow this quest” keeps one in sight. “Show on map” leads to its place, if there is one that you know.',
        '“My notes” are private: not even your DM reads them.',
      ],
      links: [['Quest log', '/features/quests']],
    },
    {
      id: 'factions',
      title: 'Factions, renown and Favor',
      paragraphs: [
        'Renown is what a faction thinks of your character. What it thinks of the party as a whole changes prices in the shops it controls.',
        'When your renown rises, you earn Favor. Spend it in the “Favor market” of that faction: choose “Ask for this”, and your DM answers.',
        'You see a faction here once your DM has revealed it.',
      ],
      links: [['Factions', '/features/factions']],
    },
    {
      id: 'find-a-group',
      title: 'Find players or a group',
      called: 'looking for group, lfg, find a dm, find players',
      paragraphs: [
        'The directory lists DMs who look for players, and players who look for a table. Search it by game, role and time zone.',
        'To be found yourself, fill in your community profile under “My account → Profile” and choose who may see it. Your email address is never shown.',
      ],
      links: [
        ['Find a group', '/community'],
        ['Community profile', '/account#account-community'],
      ],
    },
    {
      id: 'permissions',
      title: 'Your character and access',
      called:
        'leave, leave campaign, other character, new character, remove, rights, become dm, own campaign, wrong name, change my name, typo, share a laptop, one device, two players, two characters, die, died, dead, pet, familiar, companion, summon, homunculus, mount, horse, wolf',
      paragraphs: [
        'You play the character that you chose when you joined. For another one, such as after a death, choose “Play another character” in the room.',
        'Two of you share a laptop, without accounts? Open the invitation in a second tab, and press “Choose another character” there: each tab is one of you. Next time, the same link offers both.',
        'You have a familiar or another pet? Ask your DM to add it as a character. Then open the invitation in a second tab, and press “Choose another character” there: you play both.',
        'You mistyped your name? “Change name” is beside it in the room. All that is yours stays yours.',
        'Your DM decides whether you may change your sheet, spend the party’s money or look up rules.',
        'Do you sit at a second table, or run one? With an account, every seat stays yours: “Your other tables” in the room leads from one to the next. For the first one that you lead, press “Open a campaign of your own” there.',
        'If you can’t get in any more, the link may be an old one. Ask for the current invitation.',
      ],
      links: [
        ['Campaign', '/share'],
        ['My account', '/account'],
      ],
    },
  ],
}
