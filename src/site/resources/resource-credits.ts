/*
 * Builds the entries of the resources page: whose work is used, under which terms, and where it is
 * found. Small helpers make links from a label and an address, `rulesDocument` makes a whole entry
 * for a release of the rules, and the exported list holds these among the entries written by hand,
 * in the order in which the page shows them. It is all worked out once, as the module loads, so
 * the helpers and the addresses of the rules have to stand above the list. A test compares
 * `packages` with package.json, so a new dependency needs its credit here.
 */
import { openRulesSettings } from '#contract/open-rules/open5e.ts'

/**
 * The page puts `url` into a plain anchor exactly as it stands here. Within one entry an address
 * may occur once, because it is the key of its list item.
 */
interface CreditLink {
  label: string
  /** An outside address, or the path of a file that this site serves. */
  url: string
}

/**
 * The page draws a card from the name, the description, the license and the links, and `kind`
 * chooses its section: an entry without one counts as a credit. `packages` is not shown but read
 * by the test, for which leaving it out means an empty list.
 */
export interface CreditEntry {
  /**
   * Heading of the card and its key in the list. No two entries may share it, not even a credit
   * and a reference, as the test looks at both together.
   */
  name: string
  /**
   * Plain text in a single paragraph. An address written in it does not become a link, so it
   * belongs in `links` as well.
   */
  description: string
  /** A short line under the description. */
  license?: string
  /**
   * Shown in this order. Two entries may lead to the same address; just repeats within one entry
   * are refused.
   */
  links: readonly CreditLink[]
  /** Something that was read while building, and of which nothing is in the product. */
  kind?: 'reference'
  /** The packages that it stands for, by their names in package.json. */
  packages?: readonly string[]
}

/**
 * The other two helpers put the start of an address before what they are given and pass it on to
 * this one.
 */
const link = (label: string, url: string): CreditLink => ({ label, url })
/**
 * `repository` is owner and name with a slash between them, such as “open5e/open5e-api”, without
 * the host and without a slash in front.
 */
const source = (label: string, repository: string) => link(label, `https://github.com/${repository}`)
/**
 * `page` is added to the address unchanged, so its spelling has to match the guide's own:
 * “Fullscreen_API” keeps its underscore, and “Window/open” names a member under its interface.
 */
const browserGuide = (label: string, page: string) =>
  link(label, `https://developer.mozilla.org/en-US/docs/Web/API/${page}`)

/**
 * Both addresses come from the environment of the build and are settled before the first entry is
 * made. The license address serves both rules documents, in their text and as a link; the rules
 * address serves 5.1 alone.
 */
const { rulesAddress, licenseAddress } = openRulesSettings(import.meta.env)

/**
 * A finished link and no function, since nothing in it varies; an entry takes it into its `links`
 * as it is.
 */
const publicDomain = link('CC0 1.0', 'https://creativecommons.org/publicdomain/zero/1.0/')

/** Their licence asks for these words, and each document for its own address. */
function rulesDocument(release: '5.1' | '5.2', use: string): CreditEntry {
  // Just the address of 5.1 comes from the settings. The type admits two releases, so whatever is
  // not 5.1 is 5.2. The sentence of attribution and the first link both take this value and
  // therefore agree.
  const address = release === '5.1' ? rulesAddress : 'https://www.dndbeyond.com/srd'
  // Serves as the name of the entry, in the attribution and as the label of the first link. “5.2”
  // gives “System Reference Document 5.2”, so the two documents keep the different names that the
  // list needs.
  const name = `System Reference Document ${release}`
  // Without `kind` the entry stands among the credits, and without `packages` it asks nothing of
  // package.json. `use` follows a finished sentence, so it has to consist of whole sentences
  // itself.
  return {
    name,
    description:
      `This work includes material taken from the ${name} (“SRD ${release}”) by Wizards of the Coast LLC, available at ` +
      `${address}. The SRD ${release} is licensed under the Creative Commons Attribution 4.0 International ` +
      `License, available at ${licenseAddress}. Entries are retrieved through Open5e, and their format is adapted. ${use}`,
    links: [link(name, address), link('CC BY 4.0', licenseAddress)],
  }
}

/** Whose work the product contains or reads. */
export const resourceCredits: readonly CreditEntry[] = [
  {
    name: '3D dice',
    description:
      'Dice roll across the table with dice-box-threejs, which grew out of Major’s 3D Dice and Teall’s. ' +
      'Three.js draws them and cannon-es lets them fall. They land on the result that was recorded already. Only the ' +
      'code is used: the dice have our own colors.',
    license: 'All of it under the MIT license.',
    links: [
      source('dice-box-threejs', '3d-dice/dice-box-threejs'),
      link('Major’s 3D Dice', 'https://majorvictory.github.io/3DDiceRoller/'),
      link('Three.js', 'https://threejs.org'),
      source('cannon-es', 'pmndrs/cannon-es'),
    ],
    packages: ['@3d-dice/dice-box-threejs'],
  },
  {
    name: 'Universal VTT files',
    description: 'Maps with walls, doors and lights are imported as the notes on this format describe them.',
    links: [link('Universal VTT files', 'https://arkenforge.com/universal-vtt-files/')],
    kind: 'reference',
  },
  {
    name: 'The player display',
    description: 'A second screen shows the map to the whole table, through what browsers offer for a full screen.',
    links: [browserGuide('Fullscreen API', 'Fullscreen_API')],
    kind: 'reference',
  },
  {
    name: 'Several windows',
    description: 'Windows of one browser open each other, keep what is theirs and tell each other what changed.',
    links: [
      browserGuide('Opening windows', 'Window/open'),
      browserGuide('Storage of one tab', 'Window/sessionStorage'),
      browserGuide('Broadcast channels', 'BroadcastChannel'),
    ],
    kind: 'reference',
  },
  {
    name: 'Scene music and ambience',
    description:
      'Town Theme, Overworld Theme and Battle Theme were composed by Brandon Morris and remaxim for the game Flare. They ' +
      'were converted to MP3 and stand under CC BY-SA 3.0, as the originals do. The other loops were made for ' +
      'Coinreckoner and are free for any use.',
    links: [
      source('Flare', 'flareteam/flare-game'),
      link('CC BY-SA 3.0', 'https://creativecommons.org/licenses/by-sa/3.0/'),
      link('Credits of each piece', '/audio/scenes/CREDITS.txt'),
      link('Sources and checksums', '/audio/scenes/sources.json'),
      link('Text of CC BY-SA 3.0', '/audio/scenes/LICENSE-CC-BY-SA-3.0.txt'),
      link('Text of CC0 1.0', '/audio/scenes/LICENSE-CC0.txt'),
    ],
  },
  {
    name: 'Sound effects',
    description: 'Coins, loot and turning pages were made for Coinreckoner. Take them for whatever you like.',
    links: [publicDomain, link('Credits', '/audio/cc0/CREDITS.txt')],
  },
  {
    name: 'Guests leave no trace',
    description:
      'For players who join as guests, fake-indexeddb holds the campaign in memory, so nothing of it is written to the ' +
      'browser’s databases.',
    links: [source('fake-indexeddb', 'dumbmatter/fakeIndexedDB')],
    packages: ['fake-indexeddb'],
  },
  {
    name: 'Reading on your device',
    description:
      'PDF.js opens your books. Tesseract.js and its English data read scanned pages, pictures of statblocks and the ' +
      'names on maps. None of them is sent anywhere for it.',
    links: [
      link('PDF.js', 'https://mozilla.github.io/pdf.js/'),
      source('Tesseract.js', 'naptha/tesseract.js'),
      source('English data', 'naptha/tessdata'),
      link('License of the engine', '/ocr/v7/LICENSE.txt'),
    ],
    packages: ['pdfjs-dist', 'tesseract.js', '@tesseract.js-data/eng'],
  },
  {
    name: 'Fantasy icons',
    description:
      'People, goods and places have emblems by Lorc, Delapouite and the other authors of game-icons.net, under CC BY ' +
      '3.0. Only their color is changed.',
    links: [
      link('game-icons.net', 'https://game-icons.net'),
      link('CC BY 3.0', 'https://creativecommons.org/licenses/by/3.0/'),
      link('Attribution', '/icons/game-icons/ATTRIBUTION.txt'),
    ],
    packages: ['@iconify-json/game-icons'],
  },
  {
    name: 'Databases',
    description:
      'The server keeps its data with better-sqlite3, or in a PostgreSQL database with node-postgres. Kysely writes the ' +
      'questions to both.',
    links: [
      source('better-sqlite3', 'WiseLibs/better-sqlite3'),
      source('node-postgres', 'brianc/node-postgres'),
      link('Kysely', 'https://kysely.dev'),
    ],
    packages: ['better-sqlite3', 'pg', 'kysely'],
  },
  {
    name: 'Encounter difficulty',
    description:
      'How hard a fight will be is estimated with the experience thresholds and the multipliers for groups of the 2014 ' +
      'basic rules.',
    links: [
      link(
        'Building combat encounters',
        'https://www.dndbeyond.com/sources/dnd/basic-rules-2014/building-combat-encounters',
      ),
    ],
  },
  {
    name: 'Open5e',
    description: 'Equipment, spells, creatures and other entries of the open rules are looked up at Open5e.',
    links: [link('Open5e', 'https://open5e.com'), source('Its sources', 'open5e/open5e-api')],
  },
  rulesDocument(
    '5.1',
    'From it come the price list “SRD 5.1” for services, the pace of brewing and tailoring, coach fares, and prices of ' +
      'equipment.',
  ),
  rulesDocument(
    '5.2',
    'From it come the price list “SRD 5.2.1” for services, the cost of scrolls, prices of equipment, and the starting ' +
      'gold that a party’s wealth is compared with. That a fence pays 30%, and a bank’s first terms for a loan, are our ' +
      'own defaults.',
  ),
  {
    name: 'Typography',
    description:
      'Titles are set in Cormorant Garamond and Cormorant SC, everything else in Source Sans 3 and Source Serif 4. All ' +
      'four stand under the SIL Open Font License 1.1.',
    links: [
      link('Cormorant Garamond', '/fonts/cormorant-garamond-LICENSE.txt'),
      link('Cormorant SC', '/fonts/cormorant-sc-LICENSE.txt'),
      source('The Cormorant project', 'CatharsisFonts/Cormorant'),
      link('Source Sans 3', '/fonts/source-sans-3-LICENSE.txt'),
      link('Source Serif 4', '/fonts/source-serif-4-LICENSE.txt'),
    ],
    packages: [
      '@fontsource/cormorant-garamond',
      '@fontsource/cormorant-sc',
      '@fontsource-variable/source-sans-3',
      '@fontsource-variable/source-serif-4',
    ],
  },
  {
    name: 'Line icons',
    description: 'What a button does is drawn by Lucide.',
    links: [link('Lucide', 'https://lucide.dev'), link('License', '/icons/lucide-LICENSE.txt')],
    packages: ['lucide-react'],
  },
  {
    name: 'Libraries',
    description:
      'Screens, rooms and accounts stand on the work of many people who gave it away. One file names them all, with ' +
      'the licenses of what they made.',
    links: [
      link('All libraries and their licenses', '/licenses/libraries.txt'),
      link('React', 'https://react.dev'),
      link('TanStack', 'https://tanstack.com'),
      link('Radix UI', 'https://www.radix-ui.com'),
      link('Sonner', 'https://sonner.emilkowal.ski'),
      source('clsx', 'lukeed/clsx'),
      link('Immer', 'https://immerjs.github.io/immer/'),
      link('Zod', 'https://zod.dev'),
      link('date-fns', 'https://date-fns.org'),
      source('noble cryptography', 'paulmillr/noble-hashes'),
      source('jSquash', 'jamsinclair/jSquash'),
      source('image-dimensions', 'sindresorhus/image-dimensions'),
      source('lru-cache', 'isaacs/node-lru-cache'),
      link('Hono', 'https://hono.dev'),
      link('Better Auth', 'https://www.better-auth.com'),
    ],
    packages: [
      'react',
      'react-dom',
      '@tanstack/react-router',
      '@tanstack/react-virtual',
      'radix-ui',
      'sonner',
      'clsx',
      'immer',
      'zod',
      'date-fns',
      '@date-fns/tz',
      '@noble/ciphers',
      '@noble/hashes',
      '@jsquash/webp',
      'image-dimensions',
      'lru-cache',
      'hono',
      '@hono/node-server',
      'better-auth',
    ],
  },
]
