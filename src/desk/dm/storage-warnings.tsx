/*
 * Stacks three independent banners about where a campaign is kept: one for a shared campaign close
 * to its limit, one for a room that has grown large, and one for a campaign that lives in this
 * browser alone. The first two need a joined room and the DM's role, the third needs no room, so
 * it doesn't appear together with them. Each decides for itself whether it shows, and only the
 * last can be closed by hand.
 */
import { Download, Hourglass, Scale, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { isSampleCharacter } from '#model/rules/party/sample-characters.ts'
import { anybodysKey, keepValue, readValue } from '#platform/device-values.ts'
import { isStorageShortLived } from '#platform/kept-storage.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { lacksDownload, roomSeatId } from '#storage/device/backup-keys.ts'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'

/**
 * Gives text with one decimal, also for whole numbers: 25_000_000 bytes read "25.0".
 */
const megabytes = (bytes: number) => (bytes / 1_000_000).toFixed(1)

export function StorageWarnings() {
  return (
    <>
      <FullnessWarning />
      <StorageWarning />
      <DeletionWarning />
    </>
  )
}

/** For the DM of a room that has grown large, until a copy is saved; then again once it has doubled. */
function StorageWarning() {
  const { joined, role, code, storageWarning } = useRoomState()
  // The copy is looked up by the seat that belongs to this room's code, so one saved from another
  // room doesn't silence the banner here.
  if (!joined || role !== 'dm' || !storageWarning || !lacksDownload(roomSeatId(code))) return null
  const { totalBytes, limit } = storageWarning
  return (
    <div role="status" className="banner">
      <Download className="ico" aria-hidden />
      <p>
        This campaign now keeps {megabytes(totalBytes)} MB online with its archived sessions (more than{' '}
        {megabytes(limit)} MB). Everything still works and sessions still end as usual, but very large campaigns can
        become too big to open in older versions of the Android app, or to delete and restore online. Download a copy to
        keep the whole campaign safe. <TextLink href="/account#account-campaigns">Download a copy</TextLink>
      </p>
    </div>
  )
}

/** For the DM of a campaign that has little room left: beyond its limit, only what makes it smaller is saved. */
function FullnessWarning() {
  const { joined, role, nearlyFull } = useRoomState()
  if (!joined || role !== 'dm' || !nearlyFull) return null
  // The limit is divided without rounding while the bytes get one decimal: 4_600_000 of 5_000_000
  // reads "4.6 of the 5 MB".
  const { bytes, limit } = nearlyFull
  return (
    <div role="status" className="banner">
      <Scale className="ico" aria-hidden />
      <p>
        This campaign fills {megabytes(bytes)} of the {limit / 1_000_000} MB that a shared campaign has. Once it is
        full, nobody can buy or write anything; the session can always be ended.{' '}
        <TextLink href="/share?tab=room#campaign-size">Make room</TextLink>
      </p>
    </div>
  )
}

/**
 * The key names no campaign, so closing the warning in one of them silences it for the others on
 * this device too.
 */
const toldKey = anybodysKey('coinreckon.desk.deletion-told.v1')

/** For the DM of a campaign that is in this browser alone, which will delete it: told once there is something to lose. */
function DeletionWarning() {
  const { joined } = useRoomState()
  // Sample characters don't count as something to lose, but any ledger entry does, whoever it is
  // about.
  const isOwn = useLedgerValue(
    ({ ledger, purses }) =>
      ledger.length > 0 || purses.some((purse) => purse.kind === 'character' && !isSampleCharacter(purse)),
  )
  // False until the check has answered, so the banner doesn't flash up in browsers that keep their
  // storage.
  const [isDue, setDue] = useState(false)
  const keepFocus = useKeptFocus(isDue)
  useEffect(() => {
    // Asked once per mount, and not at all if the warning was closed before. The answer is held in
    // isDue even while nothing can be lost yet, so the banner can appear later without asking
    // again.
    if (readValue(toldKey) === null) void isStorageShortLived().then(setDue)
  }, [])
  if (joined || !isOwn || !isDue) return null
  const close = () => {
    // Called while the close button still exists, because setDue(false) takes the whole banner
    // away. The stored value then keeps the next mount from asking.
    keepFocus()
    keepValue(toldKey, '1')
    setDue(false)
  }
  return (
    <div role="status" className="banner">
      <Hourglass className="ico" aria-hidden />
      <p>
        Safari deletes this campaign after seven days without a visit. Download a copy after each evening, or play in a
        room, which is kept online. <TextLink href="/settings#backups">Download a copy</TextLink>
      </p>
      <IconButton label="Close this warning" onClick={close}>
        <X className="ico" aria-hidden />
      </IconButton>
    </div>
  )
}
