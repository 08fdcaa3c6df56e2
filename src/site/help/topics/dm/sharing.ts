/*
 * Supplies the help group on shared rooms, permissions, chat and finding a group. It is fixed text
 * except for two size labels, which come from the room-size module at runtime so that the help
 * quotes the constants kept there instead of a second, typed copy. Both labels go into the last
 * paragraph of the first topic, and they are read once, when this module loads. The import of the
 * group type is erased on compilation, which leaves room-size as the one runtime dependency.
 */
import { largeCampaignNoticeLabel, roomSaveLimitLabel } from '#rooms/room-size.ts'
import type { HelpGroup } from '../../help-topic.ts'

/**
 * The paragraph with the two labels describes limits that count different things. The save limit
 * leaves out map pictures and ended sessions, while the download notice counts ended sessions, so
 * a campaign with a long history can pass the notice without being near the save limit. Keep that
 * difference when rewording it. The sentence adds no unit after either label, so the label itself
 * has to read as a complete size. That paragraph needs its backticks, because in single quotes the
 * placeholders would appear as literal text. The promise that others don't see an email address
 * stands in both permissions and find-a-group, so those two change together.
 */
export const sharing: HelpGroup = {
  id: 'sharing',
  title: 'Rooms & people',
  topics: [
    {
      id: 'modes',
      title: 'Local, Live and Turn-based',
      called: 'online, multiplayer, host, room, turn-based, invite, friends, guests, share campaign',
      paragraphs: [
        'Without a room, the campaign lives on this device and needs no connection. “Start a room” puts it online, so that players join from their own devices: you find it on the Desk under “Multiplayer settings”. Hosting needs an account, joining doesn’t.',
        'In a “Live” room everybody can act at the same time. In a “Turn-based” room one person acts, then presses “Submit changes & end turn”. Until then, a notice above your screens says whose turn it is, and “Take the turn” gives it to you. A session starts and ends at once, and what you do on a map shows at once, with all that you did before. You can change over at any time under “Session mode”.',
        'At the end of a session, choose “End play & keep room online”: players can still look at their sheets, and “Resume play” goes on. “Close room & revoke access” ends it for everybody. The ledger of ended sessions stays under “Review Reports”, where “Download CSV” makes a spreadsheet of it.',
        'The room is its own copy. Starting another one from this device doesn’t go on with it: resume the old one from My account.',
        'To open another campaign of this device, end play and choose “Leave room online”. Prepare the next session in the room: open it from My account first. What you change on this device without it doesn’t reach the room, and stays in a campaign of its own.',
        `A shared campaign stops saving above ${roomSaveLimitLabel}, without its map pictures and ended sessions; it can still be ended, and “Campaign size” in the multiplayer settings shows what to remove. Above ${largeCampaignNoticeLabel} with its ended sessions, the Desk advises you to download a copy, and again when the campaign has doubled. Everything still works then.`,
      ],
      links: [
        ['Campaign', '/share'],
        ['Party chat', '/share?chat=1'],
      ],
    },
    {
      id: 'permissions',
      title: 'Permissions and roles',
      called:
        'absent player, missing player, can’t come, two characters, password, kick, ban, remove player, roles, player rights, forgot password, sign out, new dm, next dm, second dm, another dm, two dms, co-dm, guest dm, dm is ill, substitute, hand over campaign, give campaign away, lead in turns, rotating dm, spectator, watch, read along',
      paragraphs: [
        'What players may do is under “Settings & Management → Players & permissions”: which parts of a sheet they may change, and which references they may search.',
        'Who is in the room, and whether they may spend the party fund, is in the room under “Room settings”. “Dismiss player” only releases the character, as “Release” does beside the player’s name. After “Kick” or “Ban” there is a new join link, and the old one stops working. What they wrote for everybody in the journal you remove under “Campaign size”. Chat messages go into the archive when you end play.',
        'If a player can’t come, you play their character: open the sheet under “Party → Characters”, and choose who pays in a shop. On a map, somebody else can move the figure, and is told when it acts: tick their character under “Controllers…” in its menu.',
        'Where a character is, and whether they are with the party, you say under “Party → Characters”: “Manage placement & downtime” is in the menu of each.',
        '“Change device role” hands this device to a player. It asks for a campaign password, which you set in the settings before, and which brings you back. If you forgot it, sign out and in again in My account, go on as the DM, and set a new one in the settings. Until then your account, books and backups stay shut on it. While the campaign is in a shared room, roles don’t change.',
        'Two people can lead one room, or somebody else for an evening. Their device signs in with your account and presses “Resume” in My account: then each sees what the other does, and the players stay as they are. Whoever doesn’t lead that evening can play: they open the join link on another device, or once they have signed out. Whoever is signed in can open your other campaigns, too. Afterwards they sign out, and a new password makes sure of it: “Account recovery” in My account says how to set one.',
        'To hand a campaign on for good, end play, so that nothing changes meanwhile, and give the next one a file from “Download backup”. They open it in a campaign of their own, with “Import” and then “Load” in their device backups, start a room and send its link. All choose their characters there, you too, and you close the old room.',
        'The file tells the next DM everything: your secrets, and what players wrote to you alone. If you lead in turns, plan your next story in a campaign of its own. Its encounters come over with “Export draft” and “Import encounter JSON”.',
        'Whoever only wants to read along joins with a character of their own. Untick “In party” for it under “Manage placement & downtime”, so that it takes no share in what the party finds.',
        'Your email address is for signing in. Other members don’t see it.',
      ],
      links: [
        ['Settings & Management', '/?view=home#management'],
        ['Campaign', '/share'],
        ['My account', '/account'],
        ['Settings', '/settings'],
      ],
    },
    {
      id: 'notifications',
      title: 'Chat and alerts',
      called: 'chat, messages, alerts, whisper',
      paragraphs: [
        'A shared room has a party chat and private conversations. You can write during anybody’s turn. As the DM you can read all of them, those between players included.',
        '“Alerts while the app is open” tells you of messages and turns while you look at another window. Your browser asks for permission first, and only on a secure (https) address.',
        'Nothing reaches you once the page is closed.',
        'When a session ends, what was said moves into the session’s report.',
      ],
      links: [
        ['Party chat', '/share?chat=1'],
        ['Alerts', '/share?tab=notifications'],
      ],
    },
    {
      id: 'find-a-group',
      title: 'Find players or a group',
      called: 'looking for group, lfg, find a dm',
      paragraphs: [
        'The directory lists members who look for players or for a table. Anybody can search it by game, role and time zone.',
        'To be found, fill in your community profile under “My account → Profile”. Nobody sees it until you choose who may: signed-in members or everybody.',
        'Your email address is never shown. Add your Discord name if people may write to you there.',
      ],
      links: [
        ['Find a group', '/community'],
        ['Community profile', '/account#account-community'],
      ],
    },
  ],
}
