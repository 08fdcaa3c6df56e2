/*
 * Supplies the help group on backups, recovery, appearance, bug reports and support, as constant
 * data apart from one value taken from the site settings. That value, the support address, is a
 * runtime import, so the settings module runs before this one. It affects the last topic in two
 * places: it picks one of two paragraphs, and it is handed on as the topic's `email`. Both are
 * settled once, when the module loads. The remaining topics are fixed text with links, and several
 * of them lead to the same backup and bug report sections.
 */
import type { HelpGroup } from '../../help-topic.ts'
import { supportAddress } from '../../../site-settings.ts'

/**
 * In contact-support, a truthy `supportAddress` gives a paragraph with the address written into
 * it, and a falsy one gives a paragraph that points to bug reports instead. Either branch yields
 * one string, so the topic has three paragraphs in both cases. `email` receives the same value
 * unconditionally, falsy or not, and so agrees with the text. The path '/settings#backups' stands
 * in three topics, labelled “Device backups” in one and “Backups” in two, so moving that section
 * means changing three links. “Forgot password” is a term here for the account password, while the
 * permissions topic in the sharing group lists it for the campaign password.
 */
export const safety: HelpGroup = {
  id: 'safety',
  title: 'Backups & help',
  topics: [
    {
      id: 'backups',
      title: 'Backups',
      called:
        'backup, save, restore, export, import, copy, lost campaign, duplicate campaign, same adventure again, one-shot, convention, another group',
      paragraphs: [
        'A campaign without a room is only in this browser, and only at this web address. Clearing the browser’s data deletes it, and so do Safari after seven days without a visit and a private window when it closes. So keep a file: “Settings → Device backups → Download backup”. If the address where you made a campaign leads to another one now, ask whoever runs the site to open it once more.',
        '“Save” there keeps a copy on this device. “Import” adds a file to the list and changes nothing else. “Load” replaces the open campaign with a copy, after showing you what is in it.',
        'Do several groups play the same adventure? “Save” it before the first one does. For each group, make a “New campaign” and “Load” that copy there: everything is as you prepared it, and nothing of the others is in it.',
        'With an account you can also keep a few private copies online, under “Cloud backups”. The oldest one makes room for the next, and you are told before.',
        'PDFs from your bookshelf are in downloaded files, not in online copies. Music that you added is in neither.',
      ],
      links: [
        ['Device backups', '/settings#backups'],
        ['My account', '/account'],
      ],
    },
    {
      id: 'recovery',
      title: 'Connection and recovery',
      called:
        'offline, no connection, sync, wifi, internet, stuck, new phone, lost phone, release, forgot password, recovery key',
      paragraphs: [
        'If the connection breaks, go on playing. What you do waits on this device and is sent when you are back. “Connection & recovery” in the room shows what is waiting.',
        'Something stuck? Press “Retry” there. If it is refused again, “Export pending actions” keeps a file before you discard anything.',
        'A player can’t get back to their character, as with a new phone? Press “Release” beside their name in the room, then “The same player”, and send them the invitation that is copied: it brings back their private notes, too.',
        'If a friend played the character meanwhile, release it as well, for “Somebody else”. Then press “Create fresh invitation” beside the player’s own name under “Room settings”, and send them that.',
        'If the campaign itself doesn’t open, the settings still do. Load your last copy there.',
        'Forgot your account’s password, and have no recovery key? Make one in My account → Profile on a device that is still signed in. Otherwise, whoever runs this server can print one. If the account itself is gone, make one on the same device: “Claim this device’s existing DM campaign” makes the campaign yours again.',
        'If a player had the device just then, the campaign asks for its password first. Forgot that one, too? Whoever runs this server can name you the site’s owner: then it opens without.',
      ],
      links: [
        ['Connection & recovery', '/share#connection-recovery'],
        ['Backups', '/settings#backups'],
      ],
    },
    {
      id: 'appearance',
      title: 'Looks, reading size and motion',
      called: 'dark mode, font size, text size, theme, music, sound',
      paragraphs: [
        '“Settings & Management → Appearance & notifications” has dark mode, light mode and the reading size. Colors of your own are in the settings, under “Colors”.',
        'Motion follows your device: if it asks for less, things stay still here as well.',
        '“Music & Ambience” plays music and sounds for your table, from this device only. You can add files of your own.',
      ],
      links: [
        ['Settings & Management', '/?view=home#management'],
        ['Appearance', '/settings#appearance'],
        ['Music & Ambience', '/features/music'],
      ],
    },
    {
      id: 'bugs',
      title: 'Report a bug',
      called: 'bug, problem, error, feedback',
      paragraphs: [
        'Sign in and open “Report a bug” in your account. Say what you did, what happened and what you expected. You can follow the answer in the same place.',
        'Device details go along only if you tick the box, and you can read them first. Nothing of your campaign is sent.',
        'Before you try to repair anything yourself, download a backup.',
      ],
      links: [
        ['Bug reports', '/account#bug-reports'],
        ['Backups', '/settings#backups'],
      ],
    },
    {
      id: 'contact-support',
      title: 'Write to support',
      called: 'support, email, contact, delete my account, delete account, close account, privacy',
      paragraphs: [
        supportAddress
          ? `Can’t sign in, or have a question that no topic answers? Write to ${supportAddress}.`
          : 'A question that no topic answers? Send it as a bug report: people read those, too.',
        'Do you want to have your account deleted? The privacy page says how, and what goes with it.',
        'Never send passwords, recovery keys or invitation links. Nobody needs them to help you.',
      ],
      links: [
        ['Bug reports', '/account#bug-reports'],
        ['Delete an account', '/privacy#deleting'],
      ],
      email: supportAddress,
    },
  ],
}
