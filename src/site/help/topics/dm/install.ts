/*
 * Describes how to get and update the application, as one group of help topics. What it says is
 * settled once, when the module loads: the list of older origins decides whether moving is
 * mentioned, and the Android release decides between steps to install and a note to wait. The
 * players' guide takes over this group too, without the topics whose ids it already has.
 */
import { appOrigins } from '#platform/app-origins.ts'
import type { HelpGroup } from '../../help-topic.ts'
import { androidRelease } from '../../../site-settings.ts'

/**
 * One condition governs both the paragraph about older addresses and the link for moving, so that
 * neither appears without the other.
 */
const hasMoved = appOrigins.legacy.length > 0
/**
 * Tells readers that campaigns kept in one browser don't move by themselves, as a browser stores
 * data separately for each origin.
 */
const olderAddress =
  'If you open an older address, it goes on working for now. Your account and shared campaigns are the same at both. What is only in this browser doesn’t move by itself: download a backup at the old address and import it at the new one.'

/**
 * With no older origin, the first topic has one paragraph and two links; with one or more, it has
 * two paragraphs and three links. The link that is spread in needs its constant assertion, or its
 * type would be a plain list of strings instead of a pair of label and address. The Android topic
 * keeps its id and links in both cases, so addresses to it go on working when a release appears.
 */
export const install: HelpGroup = {
  id: 'install',
  title: 'Install & update',
  topics: [
    {
      id: 'new-name',
      title: 'Name and web address',
      paragraphs: ['The application is called Coinreckoner, “The Party Ledger”.', ...(hasMoved ? [olderAddress] : [])],
      links: [
        ...(hasMoved ? [['Moving to this address', '/settings#migration-readiness'] as const] : []),
        ['Downloads', '/downloads'],
        ['Changelog', '/updates'],
      ],
    },
    {
      id: 'android',
      title: 'The Android app',
      called: 'phone, install, apk, mobile',
      paragraphs: androidRelease
        ? [
            'Download the app from the downloads page and open the file. Android asks once whether your browser may install apps.',
            'To update, install the newer file over the old one. Don’t remove the app before: that deletes the campaigns on the device.',
          ]
        : [
            'The Android app isn’t out yet. The downloads page will have it.',
            'Until then, open Coinreckoner in your phone’s browser. Every screen works there.',
          ],
      links: [
        ['Downloads', '/downloads'],
        ['Changelog', '/updates'],
      ],
    },
    {
      id: 'desktop',
      title: 'In a browser',
      called: 'install, computer, iphone, ipad, offline, mobile',
      paragraphs: [
        'There is nothing to install: Coinreckoner runs in a current browser, on a computer, a tablet or a phone. Reload the page to get the newest version.',
        'It also starts offline, as soon as Settings say so, but only on a secure (https) address. Your campaigns are all there then. In one that is online, what you do waits on this device, hit points and notes too, and is sent when you are back. Dice, encounters, bartering, seasons and handing out treasure need the connection.',
        'Each browser keeps campaigns of its own, and a private window forgets them when you close it.',
      ],
      links: [
        ['Home', '/?view=home'],
        ['Downloads', '/downloads'],
      ],
    },
  ],
}
