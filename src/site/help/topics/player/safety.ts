/*
 * Provides the player guide's texts for when something goes wrong: lost connections, display
 * settings, bug reports and contact with support. Most of it is fixed text, but the last topic
 * depends on the support address from the site settings. That value is read while the module
 * loads, so the wording is settled then and stays the same until the module is loaded anew.
 */
import type { HelpGroup } from '../../help-topic.ts'
import { supportAddress } from '../../../site-settings.ts'

/**
 * The support topic uses supportAddress twice: to choose its first paragraph and as “email”. With
 * an address set, the sentence names it; with a falsy value, the reader is sent to bug reports
 * instead, whose link is there in both cases. The fallback leaves out “Can’t sign in”, because a
 * bug report needs a signed-in account. Both branches yield one string, so the topic has three
 * paragraphs either way. Apostrophes in these texts are curly: a straight one would end the
 * single-quoted string.
 */
export const safety: HelpGroup = {
  id: 'safety',
  title: 'Backups & help',
  topics: [
    {
      id: 'recovery',
      title: 'Connection and recovery',
      called: 'backup, save, restore, offline, no connection, wifi, internet, lost character',
      paragraphs: [
        'If the connection breaks, keep the page open. What you did waits here and is sent when you are back.',
        'Still not sent? Open “Connection & recovery” and press “Retry”. “Export pending actions” keeps them in a file before you give up.',
        'If your seat is gone, ask your DM to release your character and to send you a fresh invitation: it brings back your private notes, too. The character’s sheet and belongings are in the campaign, not in your browser.',
      ],
      links: [['Connection & recovery', '/share#connection-recovery']],
    },
    {
      id: 'appearance',
      title: 'Looks, reading size and motion',
      called: 'dark mode, font size, text size, theme, sound, music',
      paragraphs: [
        '“Settings & Management → Appearance” has dark mode, light mode, the reading size and the sounds. Your choice is for this device only.',
        'If your device asks for less motion, things stay still here as well.',
      ],
      links: [['Settings & Management', '/?view=home#management']],
    },
    {
      id: 'bugs',
      title: 'Report a bug',
      called: 'bug, problem, error, feedback',
      paragraphs: [
        'Sign in and open “Report a bug” in your account. Say what you did, what happened and what you expected. The answer comes to the same place.',
        'If something is wrong only in your campaign, such as a missing item, your DM can help faster.',
      ],
      links: [['Bug reports', '/account#bug-reports']],
    },
    {
      id: 'contact-support',
      title: 'Write to support',
      called: 'support, email, contact, password, delete my account, delete account, delete, privacy',
      paragraphs: [
        supportAddress
          ? `Can’t sign in, or have a question that nobody at your table can answer? Write to ${supportAddress}.`
          : 'A question that nobody at your table can answer? Send it as a bug report: people read those, too.',
        'Do you want to have your account deleted? The privacy page says how, and what goes with it.',
        'Never send passwords, recovery keys or invitation links.',
      ],
      links: [
        ['Bug reports', '/account#bug-reports'],
        ['Delete an account', '/privacy#deleting'],
      ],
      email: supportAddress,
    },
  ],
}
