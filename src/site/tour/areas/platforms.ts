/*
 * Presents where the application runs and how accounts and backups work, with one card whose
 * wording depends on a site setting. The setting is read once, when the module loads, and the
 * chosen wording is spread into the Android card as the area is built. From then on the data is
 * constant, so the panel and the search use the same words.
 */
import { androidRelease } from '../../site-settings.ts'
import type { FeatureArea, MajorFeature } from '../feature-area.ts'

/**
 * The Pick type makes both branches give a summary and details and keeps title and help out of the
 * choice, so the card has the same title and help topic either way. Each branch has two details
 * because the tour test asks for more than one in every major card.
 */
const androidApp: Pick<MajorFeature, 'summary' | 'details'> = androidRelease
  ? {
      summary: 'Install Coinreckoner on an Android phone or tablet.',
      details: ['Sign in to find your campaigns there.', 'The TV / player display needs a browser.'],
    }
  : {
      summary: 'The Android app isn’t published yet.',
      details: [
        'Until then, open Coinreckoner in your phone’s browser.',
        'Your account will bring your campaigns along.',
      ],
    }

/**
 * None of the 5 major and 5 minor cards is marked dm, so “DM tools” leaves this panel without
 * cards, and a test reads the message for that case here. The area is last in the tab order, where
 * End and ArrowUp from the first tab lead.
 */
export const platforms: FeatureArea = {
  id: 'platforms',
  chip: 'Platforms',
  title: 'Platforms, accounts & backups',
  lead: 'Begin on your phone and go on at your desk.',
  shots: ['phone-home'],
  major: [
    {
      title: 'Browser app',
      summary: 'Open it in your browser. There is nothing to install.',
      details: [
        'It fits phones, tablets and computers.',
        'A DM’s campaign on the device can go on without a connection.',
      ],
      help: 'desktop',
    },
    { title: 'Android app', ...androidApp, help: 'android' },
    {
      title: 'Split view and windows',
      summary: 'Put two screens side by side, or open a second window.',
      details: ['Drag the line between them.', 'Move a window to another monitor.'],
      help: 'split-view',
    },
    {
      title: 'Optional accounts',
      summary: 'Players can join as guests. DMs need an account.',
      details: [
        'An account keeps your campaigns and characters across devices.',
        'Save a recovery key, and a forgotten password is no loss.',
      ],
    },
    {
      title: 'Backups',
      summary: 'Keep copies on your device, as a file or in your account.',
      details: ['Look at what a copy holds before you restore it.', 'A campaign’s password can lock its files.'],
      help: 'backups',
    },
  ],
  minor: [
    { title: 'Bug reports', text: 'Report a fault and read the answer in your account.', help: 'bugs' },
    { title: 'Diagnostics download', text: 'Save an error report. It is never sent by itself.' },
    { title: 'Address move check', text: 'Should the website move, see what stays behind on your device.' },
    { title: 'Help guide', text: 'Answers for DMs and for players, with links to the right screen.' },
    { title: 'Free', text: 'Every feature, for everybody at the table.' },
  ],
}
