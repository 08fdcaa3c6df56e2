/*
 * Tells somebody what to look after before using the website at another address. One fold section
 * puts together the address they are on, work that isn't sent yet, data that stays in this
 * browser, and the steps to take. The parts share no state: each reads its own source, be it the
 * location, the room state, the campaign registry, the library or the seat. They only read and
 * advise; nothing here moves or changes data.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import { parseUrl } from '#contract/parse-url.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import { appOrigins } from '#platform/app-origins.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { listBooks } from '#storage/db/library.ts'
import {
  getCampaignRegistry,
  getInitialCampaignRegistry,
  subscribeCampaignRegistry,
} from '#storage/device/campaign-registry.ts'
import { pendingWorkByCampaign } from '#storage/device/room/pending-work.ts'
import { isShut } from '#storage/device/whose.ts'
import type { RoomState } from '#storage/state/room-state.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'

const { website, legacy } = appOrigins
/**
 * The host is the address as shown in the texts. If the website's address can't be parsed it is
 * empty, and the section still renders.
 */
const host = parseUrl(website)?.host ?? ''

/**
 * Fixed texts, not findings: all of them are shown whatever the device holds. Each is its own
 * React key, so no two may be alike.
 */
const deviceOnlyData = [
  'Private library PDFs and other original files you added',
  'The local audio library (music and ambience you added); it is not in any backup',
  'Preferences, theme, sound and notification settings, and dismissed notices',
  'Saved map camera positions and window layouts',
  'Unsent chat messages and drafts',
  'Saved player seats and guest reconnect links for shared campaigns',
  'Recovery copies of pending work kept after a seat was revoked',
  'Bookmarks and the installed home-screen web app, which point at the old address',
]

/** What somebody who goes over to another address of this website has to look after: browsers keep data by address. */
export function MigrationReadiness() {
  return (
    <FoldSection title={`Moving to the new website address (${host})`} anchorId="migration-readiness">
      <div className="grid gap-4">
        <Addresses />
        <UnfinishedWork />
        <DeviceOnlyData />
        <Steps />
        <TextLink href="/account" className="justify-self-start">
          Account campaigns & cloud backups
        </TextLink>
      </div>
    </FoldSection>
  )
}

function Addresses() {
  const { origin } = window.location
  // Only a listed older address counts as old. Any other origin, such as a local server, gets the
  // plain text, and so does the website itself even if it were listed.
  const isOld = origin !== website && legacy.includes(origin)
  return (
    <p>
      {isOld ? (
        <>
          Coinreckoner now lives at{' '}
          <a className="link" href={website}>
            {host}
          </a>
          . You are on the old address, which keeps working for at least 12 months. Accounts and shared campaigns are on
          the same server: sign in again at {host} to see them. Anything stored only in this browser stays here until
          you move it with a backup.
        </>
      ) : (
        <>
          Coinreckoner's website address is {host}.{/* Only whoever runs older addresses can promise it. */}
          {legacy.length > 0 &&
            ' The old address keeps working for at least 12 months, and the Android app needs no change.'}
        </>
      )}{' '}
      This check does not submit turns, transfer files, or change campaigns.
    </p>
  )
}

function UnfinishedWork() {
  const room = useRoomState()
  // A change in the registry renders this anew, and so does a new room state. Pending work is read
  // while rendering, so it is as fresh as the last render.
  const { campaigns, active } = useSyncExternalStore(
    subscribeCampaignRegistry,
    getCampaignRegistry,
    getInitialCampaignRegistry,
  )
  // The active campaign is told about by the status line above the list, from the live room state.
  const others = campaigns.filter(({ id }) => id !== active.id)
  // Below zero means that the work couldn't be counted. Comparing with 0 rather than asking for
  // more than 0 keeps such campaigns in the list: 2 reads "2 pending changes", a negative number
  // asks to open the campaign, and 0 drops out.
  const unfinished = pendingWorkByCampaign(others).filter(({ pending }) => pending !== 0)
  return (
    <>
      <p role="status">{roomText(room)}</p>
      {unfinished.length > 0 && (
        <ul aria-label="Other campaigns with unfinished work" className="list-disc pl-5">
          {unfinished.map(({ id, name, pending }) => (
            <li key={id}>
              {isShut(id) ? 'A campaign of another account' : name}:{' '}
              {pending < 0 ? 'open this campaign to check its pending work' : countOf(pending, 'pending change')}
            </li>
          ))}
        </ul>
      )}
      {unfinished.length === 0 && others.length > 0 && (
        <p>No other campaign on this device has unsubmitted shared-room changes.</p>
      )}
    </>
  )
}

/**
 * The order decides. Without a joined room, pending and status don't matter. After that pending
 * work outranks the status: 3 pending gives "3 pending changes: finish or deliberately discard
 * them" even if the status were "synced". With 0 pending, only "synced" confirms; any other status
 * asks to wait.
 */
function roomText({ joined, pending, status }: RoomState): string {
  if (!joined) return 'This campaign is on this device. Keep an exported backup before changing addresses.'
  if (pending > 0)
    return `${countOf(pending, 'pending change')}: finish or deliberately discard ${pending === 1 ? 'it' : 'them'} before switching addresses.`
  return status === 'synced'
    ? 'This session has synchronized. A server save does not include every device-local file.'
    : 'Wait for a confirmed connection before relying on the server save.'
}

function DeviceOnlyData() {
  // Undefined until the library has been read, which keeps "not known yet" apart from 0. A count
  // of 0 is shown, but without the advice to keep the original files.
  const [books, setBooks] = useState<number>()
  useEffect(() => {
    // Read once, when this part mounts; books added later don't change the number. If reading
    // fails, the error ends here, the count stays undefined and its paragraph is left out, while
    // the list below shows all the same.
    listBooks().then(
      (found) => setBooks(found.length),
      () => undefined,
    )
  }, [])
  return (
    <>
      {books !== undefined && (
        <p>
          {countOf(books, 'private library document')} on this device.
          {books > 0 &&
            ' Keep the original files separately; do not assume a campaign or account backup contains those originals.'}
        </p>
      )}
      <div>
        <p className="mb-1">These stay in this browser or app install and do not move to a new address:</p>
        <ul aria-label="Device-only data" className="hint list-disc pl-5">
          {deviceOnlyData.map((text) => (
            <li key={text}>{text}</li>
          ))}
        </ul>
      </div>
    </>
  )
}

/**
 * The second step depends on the seat: the DM makes and checks a backup, a player asks the DM. The
 * last one appears only where older addresses are configured, as with the promise in Addresses.
 */
function Steps() {
  const isDm = useSeat().role === 'dm'
  return (
    <ol className="grid list-decimal gap-1 pl-5">
      <li>
        For each device and campaign, finish pending work deliberately. Never clear the old website’s storage as a
        migration step.
      </li>
      <li>
        {isDm
          ? 'Use Device backups below to download a backup. Import that file back into the backup list to validate it without loading it over your campaign.'
          : 'Ask the DM to confirm the authoritative campaign save. Guest sessions do not create persistent campaign copies.'}
      </li>
      <li>
        At {host}, sign in normally. Select the correct saved campaign by its ID; matching names do not identify the
        same campaign.
      </li>
      <li>
        For local-only campaigns, create/select a separate destination campaign before loading its validated backup.
        Keep the original until the restored records are verified.
      </li>
      {legacy.length > 0 && (
        <li>
          Installed Android versions, home-screen widgets and existing invitations keep working; the Android app needs
          no change.
        </li>
      )}
    </ol>
  )
}
