/*
 * Shows the DM how much of its limit a shared campaign takes, which areas fill it, and what can be
 * removed from here. The tools that measure it are loaded on demand, and the figures come from a
 * single answer kept in the report's state. Removing what a player wrote and shortening ended
 * sessions both send a command first and then measure again, so the figures follow the change.
 * Small amounts are left out, except for entries that the whole party can read.
 */
import { useEffect, useState } from 'react'
import type { RoomSize } from '#contract/rooms/room-answers.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import type { FilledShare } from '#model/rules/journal/player-share.ts'
import { failureText } from '#platform/failure-text.ts'
import { loadRoomTools } from '#rooms/resume-room.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useRoomActions } from './room-action.tsx'

interface Area {
  /**
   * Also the key of its line in the report, so it must differ from the other titles and from “All
   * else”.
   */
  title: string
  /** The lists that belong to it, and those within them. */
  stores: readonly string[]
  /**
   * Where the DM can make it smaller. Without it, the title is plain text.
   */
  href?: string
  hint?: string
}

/** What the DM can make smaller, and where. */
const areas: readonly Area[] = [
  { title: 'Characters and party funds', stores: ['purses', 'sheets'], href: '/party' },
  { title: 'Items and properties', stores: ['holdings'], href: '/party' },
  { title: 'Shops and their stock', stores: ['shops', 'stock', 'listings', 'journal.shopLists'], href: '/market' },
  {
    title: 'Maps',
    stores: ['journal.world.maps'],
    href: '/maps',
    hint: 'Much painted fog gets smaller with “Consolidate fog…”.',
  },
  { title: 'People of the world', stores: ['journal.world.npcs'], href: '/features/npcs' },
  { title: 'Quests', stores: ['journal.quests'], href: '/features/quests' },
  { title: 'Factions', stores: ['journal.factions'], href: '/features/factions' },
  { title: 'Trade', stores: ['journal.tradeEconomy', 'journal.nextSeason', 'journal.pastSeasons'] },
  { title: 'Work at properties and ships', stores: ['journal.propertyOperations', 'journal.fleet'] },
  { title: 'Books', stores: ['journal.resourceLibrary'], href: '/library#resource-packs' },
  { title: 'Handouts', stores: ['handouts'], href: '/library#handouts' },
  {
    title: 'Ledger, messages and history',
    stores: ['ledger', 'notes', 'journal.events', 'journal.editReports'],
    hint: 'End the session: all of it moves into its archive.',
  },
  { title: 'Names and times of sessions', stores: ['journal.sessions', 'journal.reports'] },
  {
    title: 'Journal entries, requests and conversations',
    stores: [
      'loans',
      'journal.entries',
      'journal.requests',
      'journal.services.orders',
      'journal.world.trades',
      'journal.world.npcBarter',
      'journal.world.conversations',
    ],
  },
]

/** Less than this helps nobody. */
const leastBytes = 5000

/**
 * Counts in thousands, not in 1024s. Kilobytes are rounded up, so 1 byte reads “1 kB” and 5200
 * bytes “6 kB”. Megabytes get one decimal, and `Number` drops a zero there: 2,000,000 bytes read
 * “2 MB”, not “2.0 MB”.
 */
const sizeText = (bytes: number) =>
  bytes < 1_000_000 ? `${Math.ceil(bytes / 1000)} kB` : `${Number((bytes / 1_000_000).toFixed(1))} MB`

/** The areas of a campaign that take most of its room, the largest first. */
function areasOf({ stores }: RoomSize): (Omit<Area, 'stores'> & { bytes: number })[] {
  // A list belongs to a store of the same name or to one that it lies within. The dot keeps names
  // apart that merely begin alike: `journal.sessions.` falls under `journal.sessions`, but a name
  // such as `stockpile` would not fall under `stock`.
  const isIn = (name: string) => (store: string) => name === store || name.startsWith(`${store}.`)
  const sum = (belongs: (name: string) => boolean) =>
    stores.reduce((total, { name, bytes }) => total + (belongs(name) ? bytes : 0), 0)
  // No store in `areas` lies within another, so nothing is counted twice. A new entry has to keep
  // it that way.
  const named = areas.map((area) => ({ ...area, bytes: sum((name) => area.stores.some(isIn(name))) }))
  // Whatever no area claims. A list that is missing from `areas` still shows up here instead of
  // vanishing from the report.
  const others = sum((name) => !areas.some((area) => area.stores.some(isIn(name))))
  // The limit holds for “All else” too: 5000 bytes stay, 4999 go. The lines may therefore add up
  // to less than the total above them.
  return [...named, { title: 'All else', bytes: others }]
    .filter(({ bytes }) => bytes >= leastBytes)
    .toSorted((a, b) => b.bytes - a.bytes)
}

/** For the DM: what takes the room that a shared campaign has, and how to make it smaller. */
export function CampaignSize() {
  return (
    <FoldSection title="Campaign size" hint="What fills it, and how to make space." anchorId="campaign-size">
      <SizeReport />
    </FoldSection>
  )
}

/**
 * Loading the tools and measuring form one promise, so a failure of either reaches the caller in
 * the same way.
 */
const askForSize = async () => (await loadRoomTools()).readRoomSize()

function SizeReport() {
  const [size, setSize] = useState<RoomSize>()
  const [fault, setFault] = useState('')
  // For measuring again after a change. A failure isn't caught here but goes to the action that
  // asked, and the old figures stay on screen.
  const read = async () => setSize(await askForSize())
  // Runs once, when the report appears. Only this first reading puts its failure into `fault`.
  useEffect(() => {
    askForSize().then(setSize, (error: unknown) => setFault(failureText(error, 'The size could not be read.')))
  }, [])
  // The error replaces the report only while there are no figures at all.
  if (!size) return fault ? <ErrorLine>{fault}</ErrorLine> : <p role="status">Measuring…</p>
  const { bytes, limit, shares } = size
  // Of the players' parts, a private one of 3000 bytes is left out, while a shared one of 200
  // bytes is listed.
  return (
    <div className="grid gap-4">
      <p>
        <strong>
          {sizeText(bytes)} of {sizeText(limit)}
        </strong>{' '}
        <span className="hint">
          without pictures and archived sessions. You can end the session even when this is full.
        </span>
      </p>
      <ul className="lines" aria-label="What fills the campaign">
        {areasOf(size).map(({ title, href, hint, bytes: part }) => (
          <li key={title}>
            <span>
              {href ? <TextLink href={href}>{title}</TextLink> : title}
              {hint && <span className="small hint block">{hint}</span>}
            </span>
            <span className="figure whitespace-nowrap">{sizeText(part)}</span>
          </li>
        ))}
      </ul>
      {/* However short: what all read may be an insult, and nobody else can take it out of the journal. */}
      <PlayerShares
        shares={shares.filter(({ part, bytes: size }) => part === 'shared' || size >= leastBytes)}
        onRemoved={read}
      />
      <EndedSessions size={size} onShortened={read} />
    </div>
  )
}

/**
 * The type demands a text for each kind of part. The texts also stand within “Remove …?” and the
 * button's label, so they have to read well in the middle of a sentence. “with NPCs” is added
 * after counting, so that the plural falls on the conversations.
 */
const partTexts: Readonly<Record<FilledShare['part'], (count: number) => string>> = {
  private: (count) => countOf(count, 'private journal entry', 'private journal entries'),
  shared: (count) => countOf(count, 'journal entry for the party', 'journal entries for the party'),
  requests: (count) => countOf(count, 'waiting or declined request'),
  talk: (count) => countOf(count, 'conversation') + ' with NPCs',
}

function PlayerShares({ shares, onRemoved }: { shares: readonly FilledShare[]; onRemoved: () => Promise<void> }) {
  const names = useLedgerValue(({ purses }) => purses)
  const { command, download } = useLedgerActions()
  const { isLocked, changeWhenSure } = useRoomActions()
  // Stays below the hooks, which must run even when there is nothing to list. Without it, an empty
  // list would keep its heading.
  if (shares.length === 0) return null
  return (
    <section aria-labelledby="player-shares">
      <h3 id="player-shares" className="subheading">
        What players wrote and asked for
      </h3>
      <ul className="lines">
        {shares.map(({ purseId, part, count, bytes }) => {
          // What somebody wrote can outlast the character. Then no owner is found, a general name
          // stands in, and the question doesn't promise that the player is told.
          const owner = names?.find(({ id }) => id === purseId)
          const name = owner?.name ?? 'A removed character'
          const what = partTexts[part](count)
          const remove = () =>
            changeWhenSure(
              {
                title: `Remove ${what}?`,
                body: `This can’t be undone. Sessions that have ended keep theirs in the archive.${owner ? ' The player is told.' : ''}`,
                confirmLabel: 'Remove',
                copy: download,
              },
              async () => {
                // Names a character and a kind of part, not single entries: one press clears that
                // whole part.
                await command({ kind: 'share-clear', purseId, part })
                // Comes after the command, or it would measure the old state. If the command
                // fails, this is skipped and the list stays as it is.
                await onRemoved()
              },
              'Removed.',
            )
          // One character can have several parts in the list, so the key needs both values.
          return (
            <li key={`${part} ${purseId}`}>
              <span>
                {name} <span className="small hint block">{what}</span>
              </span>
              <span className="flex items-center">
                <span className="figure whitespace-nowrap">{sizeText(bytes)}</span>
                <Button
                  variant="remove"
                  disabled={isLocked}
                  aria-label={`Remove ${what} of ${name}`}
                  onClick={() => void remove()}
                >
                  Remove
                </Button>
              </span>
            </li>
          )
        })}
      </ul>
    </section>
  )
}

/** In years of play, the lists of what was in the ledger grow larger than all else. */
function EndedSessions({ size, onShortened }: { size: RoomSize; onShortened: () => Promise<void> }) {
  const { command } = useLedgerActions()
  const { isLocked, changeRoom } = useRoomActions()
  // The name ends in a dot and is a different entry from `journal.sessions`. If the answer doesn't
  // have it, the size counts as 0 and nothing is offered.
  const { bytes = 0 } = size.stores.find(({ name }) => name === 'journal.sessions.') ?? {}
  // True as soon as one ended session still has its list of ledger ids. A session that is still
  // running doesn't count.
  const isLong = useLedgerValue(({ journal }) =>
    journal.sessions.some(({ endedAt, endLedgerIds }) => endedAt !== undefined && endLedgerIds),
  )
  // Both must hold: there is something to shorten, and it takes enough space to be worth a press.
  if (!isLong || bytes < leastBytes) return null
  // Runs without asking first, unlike the removal of what players wrote: the archives keep these
  // lines anyway.
  const shorten = () =>
    changeRoom(async () => {
      // Names no session, so the button stands for the ended sessions together and not for a
      // chosen one.
      await command({ kind: 'session-lines-clear' })
      await onShortened()
    }, 'Done.')
  return (
    <div className="flex flex-wrap items-center justify-between gap-2">
      <p className="small hint">Ended sessions repeat here what their archives keep anyway.</p>
      <Button variant="secondary" disabled={isLocked} onClick={() => void shorten()}>
        Shorten ended sessions
      </Button>
    </div>
  )
}
