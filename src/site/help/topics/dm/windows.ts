/*
 * Supplies the help group on using several windows, showing a map on a second screen and checking
 * what players can see. It is constant data with a type-only import, so it adds no runtime
 * dependency. Each topic names its audience: the two on arranging screens are for the DM and
 * players, and the three on the player display, the preview and visibility are for the DM. The
 * topics build on one another in subject, but each carries its own text and links and can be read
 * alone.
 */
import type { HelpGroup } from '../../help-topic.ts'

/**
 * The group's `id` is 'workspace-windows' while the constant is called `windows`, so a lookup by
 * id has to use the string and not the export's name. “Second screen” is listed in `called` for
 * both multiple-displays and player-display, since the phrase can mean a second monitor for the DM
 * or a TV for the table; removing it from either drops one of those readings. The width of 1,024
 * pixels for the split view is plain text with no link to a layout constant, so a changed
 * breakpoint has to be carried over here by hand.
 */
export const windows: HelpGroup = {
  id: 'workspace-windows',
  title: 'Windows & screens',
  topics: [
    {
      id: 'multiple-displays',
      title: 'Tabs, windows and monitors',
      called: 'second screen, second window, new tab',
      audience: 'DM / Players',
      paragraphs: [
        'Every screen has an address of its own, so you can keep several open at once: a shop in one tab, the party in another. What you change in one shows in the others.',
        'On a computer, hold Ctrl (⌘ on a Mac) while you press a menu link, and the screen opens in a new tab. Drag that tab out of the browser and move the new window to another monitor.',
        'This holds for your own campaigns. A player’s seat in a shared room belongs to one tab: the player guide tells how to have two.',
      ],
      links: [
        ['Home', '/?view=home'],
        ['Campaign', '/share'],
      ],
    },
    {
      id: 'split-view',
      title: 'Two screens side by side',
      called: 'side by side, split screen',
      audience: 'DM / Players',
      paragraphs: [
        'On a window at least 1,024 pixels wide, “Open beside” in the header lists your main screens. The one you choose opens on the right. Drag the divider to give one side more room.',
        'The bar above each side lets you choose another screen there, swap the two (“Swap panes”) or show one alone (“Show this pane full width”). “Single screen” in the header closes the right side.',
        'Phones and narrow windows show one screen at a time.',
      ],
      links: [
        ['Home', '/?view=home'],
        ['Maps', '/maps'],
      ],
    },
    {
      id: 'player-display',
      title: 'The map on a TV',
      called: 'tv, television, projector, cast, second screen',
      audience: 'DM',
      paragraphs: [
        'A TV or a second screen can show your table a map, the turn order and the loot. It is off at first: open a map, then “Map settings → Players & display”, and choose “Enable optional TV / player display”.',
        'From then on, “Player display” is in the header. Choose “Open player window”, move that window to the TV and press “Fullscreen” in it. Then choose the map or the encounter, and “Show display”. It needs no connection. When you load your own window anew, the display goes blank until you press that again. It also waits while you look at the campaign as a player, and then goes on by itself.',
        'Only maps that players may see can be shown, and what fog and sight hide from the party stays hidden. Combatants stay hidden until you tick them.',
        'Keep your own window open: the display goes blank without it. To cast without a cable, choose “Open player tab” and cast that tab from your browser’s menu.',
        'The display doesn’t open in the Android app. Use a browser on whatever is connected to the TV.',
      ],
      links: [
        ['Maps', '/maps'],
        ['Encounters', '/encounters'],
      ],
    },
    {
      id: 'preview-as-player',
      title: 'See it as a player',
      called: 'player view, see as player',
      audience: 'DM',
      paragraphs: [
        'Open “Party”, choose “Preview as player” and pick a character. You now see what that player sees, and can check that a hidden person, objective or item really is hidden.',
        'The preview only looks: nothing can be changed, saved or sent. “Stop preview” at the top brings you back.',
        'Your DM screens aren’t part of it. If one of them says “Not available in preview”, nothing is broken.',
      ],
      links: [
        ['Party', '/party'],
        ['Room', '/share?tab=room'],
      ],
    },
    {
      id: 'visibility-center',
      title: 'What players can see',
      called: 'hide, hidden, secrets, reveal',
      audience: 'DM',
      paragraphs: [
        'One screen gathers every setting that decides what players see: items, maps, shops, people, quests and reference books.',
        'A switch here is the same setting as the one on its own screen, so it doesn’t matter where you change it. What you hide one by one, such as a single NPC, has a count and a link to the place where you show it again.',
        'Only you see these counts. To be quite sure, use “Preview as a player” on the same screen.',
      ],
      links: [
        ['What players can see', '/features/visibility'],
        ['Settings', '/settings'],
      ],
    },
  ],
}
