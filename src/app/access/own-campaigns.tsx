/*
 * Lets an account whose campaign isn't the open one choose how to go on: resume a room, restore a
 * cloud backup, or claim, begin or open a campaign on this device. Each press goes through one
 * runner, which blocks the other buttons and hands a failure to the parent. What makes a campaign
 * the account's own also tells the parent once it has succeeded. The choices come from the
 * account's library, looked up again while the page is seen, together with what this device
 * remembers of its seats and recoverable work.
 */
import { useLocation } from '@tanstack/react-router'
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import type { AccountLibrary, LibraryBackup, LibraryMember } from '#contract/accounts/account-operations.ts'
import { wayBackText } from '#contract/rooms/room-answers.ts'
import { failureText } from '#platform/failure-text.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { reloadWithResume } from '#platform/navigation-resume.ts'
import { whileSeen } from '#platform/while-seen.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { libraryCampaignName } from '#rooms/campaign-names.ts'
import { opening, resumeLabel, resumeMember } from '#rooms/resume-member.ts'
import { roomLabels, seatNames } from '#rooms/status/room-status.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { listLastSeats } from '#storage/device/room/last-seats.ts'
import { Button, buttonClass, type ButtonVariant } from '#ui/controls/button.tsx'
import { PasswordField } from '#ui/controls/password-field.tsx'
import { OpeningStatus } from '#account/campaigns/opening-status.tsx'
import { DeviceRecoveryCopies, useDeviceRecovery } from '#account/recovery/device-recovery-copies.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import {
  asksPassword,
  type Claimant,
  claimDeviceCampaign,
  findOwnCampaign,
  isClaimable,
  isWithPlayer,
  openOwnCampaign,
} from './claim-campaign.ts'
import { Form } from '#ui/controls/form.tsx'
import { GatePage, TownHead } from './gate-page.tsx'

/** What reads backups is large, and few begin with one. */
const loadBackups = () => import('./open-backup-file.tsx')
/**
 * Shares its import with the restoring of a cloud backup. A module is loaded once, so whichever is
 * needed first fetches it for both.
 */
const OpenBackupFile = lazyPart(async () => (await loadBackups()).OpenBackupFile, '')

const title = 'Choose your campaign'
const text = 'Your account owns your campaigns. Choose one to load its saved data.'

interface OwnCampaignsProps {
  /**
   * Claiming needs no more of the user than the id and the role.
   */
  library: Pick<AccountLibrary, 'members' | 'backups'> & { user: Claimant }
  isNewDevice: boolean
  /**
   * Also called as each action starts, to take away the message of the one before.
   */
  onFault: (fault: string) => void
  /** The open campaign is the account's own now. */
  onOwn: () => void
  /** What went wrong. */
  children: ReactNode
}

/** An account's campaigns, for a device whose open one isn't among them. */
export function OwnCampaigns({ library: found, isNewDevice, onFault, onOwn, children }: OwnCampaignsProps) {
  const [isBusy, setBusy] = useState(false)
  const library = useNewest(found, isBusy)
  const { user, members } = library
  // Elsewhere they are restored from My account, beside the campaign that is there.
  const backups = isNewDevice && isClaimable(user.id) ? library.backups : []
  // Stays set once an action has failed. Without it, the automatic beginning below would show
  // again after its own failure and start over, time after time.
  const [hasFailed, setFailed] = useState(false)
  // Set by the navigation that led here, when it asked for a campaign to be started without
  // another press.
  const startsFirst = useLocation({ select: ({ state }) => state.startsCampaign ?? false })
  // Busy is lifted on failure alone. After a success the buttons stay disabled until the reload or
  // the opened campaign takes this page away, so a second press can't start another action in
  // between.
  const run = async (action: () => unknown, fallback: string) => {
    setBusy(true)
    onFault('')
    try {
      await action()
    } catch (error) {
      onFault(failureText(error, fallback))
      setFailed(true)
      setBusy(false)
    }
  }
  const take = (action: () => unknown) =>
    void run(async () => {
      // Waits for a promise and takes a plain return as well: claiming is asynchronous, opening an
      // own campaign isn't. If either throws, the parent doesn't hear that the campaign is owned.
      await action()
      onOwn()
    }, 'The device campaign could not be claimed. Your save is unchanged.')
  const restore = ({ id }: LibraryBackup) =>
    take(async () => {
      // The backup's id stands in for a room's code here, and its row asks for the opening status
      // by the same id.
      opening.write({ code: id, step: 'Restoring the backup…' })
      const { beginWithCloudBackup } = await loadBackups()
      // The claim is handed over and not called here, because it may run only after the backup has
      // been opened. The step is cleared whether the restore succeeds or fails.
      await beginWithCloudBackup(id, () => claimDeviceCampaign(user)).finally(() => opening.write(undefined))
    })
  // Guests may have played at the same tables on this device.
  const [lastSeats] = useState(() => listLastSeats().filter(({ userId }) => userId === user.id))
  const seatIn = (member: LibraryMember) => lastSeats.find(({ code }) => code === member.code)
  // The account knows when a table was opened from there, and this device when somebody went over from another one.
  const usedAt = (member: LibraryMember) => Math.max(member.updated_at, seatIn(member)?.at ?? 0)
  // A DM's room stays listed even when it is closed, a player's only while it is open, and
  // archived ones are left out. The last used comes first: with an account time of 100 and a seat
  // time of 250 a room counts as 250, and without a seat here as 100.
  const rooms = members
    .filter(({ role, archived, closed }) => !archived && (role === 'dm' || (role === 'player' && !closed)))
    .toSorted((one, other) => usedAt(other) - usedAt(one))
  // Runs parallel to the rooms, index for index. With the names A, B, A, the first and the third
  // row find each other as twins and the second finds none.
  const names = rooms.map(libraryCampaignName)
  // Recoverable work holds back both the automatic beginning and the bare gate below, since
  // neither of them shows the recovery copies.
  const { hasWork } = useDeviceRecovery(user.id)
  // A function, because the same choices are the main button on the bare gate and a secondary one
  // beneath a list.
  const deviceCampaign = (variant: ButtonVariant) => (
    <DeviceCampaign
      {...{ user, variant, isNewDevice, isBusy, take, onOwn }}
      canResume={rooms.length > 0 || backups.length > 0}
    />
  )

  // What somebody left on the device is claimed only by a press that says so.
  const mayBegin = isNewDevice || !isClaimable(user.id)
  // A room in which the account merely plays doesn't prevent the automatic beginning, but one that
  // it leads does. Should the beginning fail, this condition no longer holds, and the next render
  // offers the choices together with the fault.
  if (startsFirst && !hasFailed && !rooms.some(({ role }) => role === 'dm') && !hasWork && mayBegin)
    return <FirstCampaign begin={() => take(() => beginCampaign(user))} />
  // Matters only where no rooms are listed. An open player's seat would be among them, so what is
  // found then is one that can't be resumed.
  const former = members.find(({ role, archived }) => !archived && role !== 'dm')
  if (rooms.length === 0 && backups.length === 0 && !hasWork)
    return (
      <GatePage title={title} text={text}>
        {former && (
          <p>
            Your seat in “{libraryCampaignName(former)}” has ended. {wayBackText}
          </p>
        )}
        {children}
        {deviceCampaign('primary')}
        <p className="flex flex-wrap justify-center">
          <AccountLink className={buttonClass('ghost')} />
          <CharactersLink className={buttonClass('ghost')} />
        </p>
      </GatePage>
    )
  // One row at most gets the primary button: the first room or, without rooms, the first backup.
  // With two rooms, the first backup counts as 0 + 2 and stays secondary.
  return (
    <main className="gate-inside">
      <TownHead title={title} text={text} />
      <div className="gate-list">
        <DeviceRecoveryCopies userId={user.id} />
        <ul>
          {rooms.map((member, index) => (
            <CampaignRow
              key={member.code}
              member={member}
              character={member.role === 'player' ? seatIn(member)?.character : undefined}
              isFirst={index === 0}
              hasTwin={names.some((name, other) => other !== index && name === names[index])}
              isBusy={isBusy}
              onResume={() => void run(() => resumeMember(member, reloadWithResume), 'Unable to resume campaign.')}
            />
          ))}
        </ul>
        {backups.length > 0 && (
          <section aria-labelledby="gate-backups">
            <h2 id="gate-backups" className="subheading">
              Your cloud backups
            </h2>
            <ul>
              {backups.map((backup, index) => (
                <li key={backup.id} className="gate-row">
                  <div>
                    <h3 className="font-semibold">{backup.name}</h3>
                    <p className="small hint">Saved {formatMoment(backup.created_at)}</p>
                    <OpeningStatus code={backup.id} />
                  </div>
                  <Button
                    variant={index + rooms.length === 0 ? 'primary' : 'secondary'}
                    aria-label={`Restore ${backup.name} of ${formatMoment(backup.created_at)}`}
                    disabled={isBusy}
                    onClick={() => restore(backup)}
                  >
                    Restore
                  </Button>
                </li>
              ))}
            </ul>
          </section>
        )}
        <p className="flex flex-wrap gap-x-6">
          <AccountLink className="link" />
          <CharactersLink className="link" />
        </p>
        <div className="gate-claim">{deviceCampaign('secondary')}</div>
        {children}
      </div>
    </main>
  )
}

/** With what another device, perhaps beside this one, has saved or put online since this one `found` it. */
function useNewest(found: OwnCampaignsProps['library'], isBusy: boolean) {
  // The answer is kept beside the library it was asked for. When the parent passes a new one, the
  // two no longer match and the older answer is dropped.
  const [newest, setNewest] = useState({ found, library: found })
  // Reads the current library without being a dependency of the effect, which would otherwise
  // start anew with each one the parent passes.
  const look = useEffectEvent(async () => {
    // A failed request changes nothing: the list that is there stays.
    const library = await accountRequest('library?brief=1').catch(() => undefined)
    if (library) setNewest({ found, library })
  })
  // No new look begins during an action, so that the list isn't exchanged under it. Once the
  // action has failed, looking starts again.
  useEffect(() => (isBusy ? undefined : whileSeen(() => void look())), [isBusy])
  return newest.found === found ? newest.library : found
}

/** Begins as soon as it shows. */
function FirstCampaign({ begin }: { begin: () => void }) {
  // The parent passes a new function at each render. As an effect event it can be left out of the
  // dependencies, so that a render while busy doesn't begin a second campaign.
  const beginNow = useEffectEvent(begin)
  useEffect(() => beginNow(), [])
  return <GatePage text="Opening your campaign…" isShut />
}

/** The device's campaign becomes the account's own; where that is somebody else's, a new one. */
const beginCampaign = (user: Claimant) => (isClaimable(user.id) ? claimDeviceCampaign(user) : openOwnCampaign(user.id))

function AccountLink({ className }: { className: string }) {
  return (
    <AppLink href="/account" className={className}>
      My account and saved campaigns
    </AppLink>
  )
}

function CharactersLink({ className }: { className: string }) {
  return (
    <AppLink href="/characters" className={className}>
      My character sheets
    </AppLink>
  )
}

interface CampaignRowProps {
  member: LibraryMember
  /** Who is played there, as far as this device knows. */
  character: string | undefined
  /** The one that was used last. */
  isFirst: boolean
  /** A campaign that was shared anew each evening has several rooms of one name: only their dates tell which goes on. */
  hasTwin: boolean
  isBusy: boolean
  onResume: () => void
}

/**
 * The row does nothing by itself: the press goes back to the list, which knows whether another
 * action is running.
 */
function CampaignRow({ member, character, isFirst, hasTwin, isBusy, onResume }: CampaignRowProps) {
  const { code } = member
  const name = libraryCampaignName(member)
  const { mode, room, play } = roomLabels(member)
  // Stands on the button and begins its accessible name. For twins the room's code is added there,
  // or two buttons would be announced alike.
  const label = resumeLabel(member)
  // Joined into one line, where the character follows the seat directly: a player known here as
  // Mira reads as the seat's name and “as Mira”.
  const about = [
    seatNames[member.role] + (character ? ` as ${character}` : ''),
    `Campaign ID ${code}`,
    mode,
    room,
    play,
  ]
  if (hasTwin) about.push(`Last opened or saved ${formatMoment(member.updated_at)}`)
  return (
    <li className="gate-row">
      <div>
        <h2 className="font-semibold">{name}</h2>
        <p className="small hint">{about.join(' · ')}</p>
        <OpeningStatus code={code} />
      </div>
      <Button
        variant={isFirst ? 'primary' : 'secondary'}
        aria-label={[label, name, ...(hasTwin ? [code] : [])].join(' ')}
        disabled={isBusy}
        onClick={onResume}
      >
        {label}
      </Button>
    </li>
  )
}

interface ClaimCampaignProps {
  user: Claimant
  variant: ButtonVariant
  isBusy: boolean
  /** Does what makes a campaign the account's own, and opens it. */
  take: (action: () => unknown) => void
}

interface DeviceCampaignProps extends ClaimCampaignProps, Pick<OwnCampaignsProps, 'isNewDevice' | 'onOwn'> {
  /** The account has campaigns that go on here by themselves. */
  canResume: boolean
}

/** What the account can do with the campaign that this device has, or doesn't have yet. */
function DeviceCampaign({ user, variant, canResume, isNewDevice, isBusy, take, onOwn }: DeviceCampaignProps) {
  // The order matters. Somebody else's campaign can't be claimed, so it is ruled out first; then
  // one that exists is claimed as it is. Only a device without one offers a fresh start or a
  // backup file.
  if (!isClaimable(user.id)) return <OpenOwn {...{ userId: user.id, variant, isBusy, take }} />
  if (!isNewDevice) return <ClaimCampaign {...{ user, variant, isBusy, take }} />
  // The backup file doesn't go through the shared runner: it has a busy state and an error line of
  // its own, and reports to the parent itself once the campaign is replaced.
  return (
    <>
      <Button variant={variant} disabled={isBusy} onClick={() => take(() => claimDeviceCampaign(user))}>
        Start a new campaign
      </Button>
      <OpenBackupFile claim={() => claimDeviceCampaign(user)} onOpen={onOwn} />
      {!canResume && (
        <p className="small hint">
          This device has no campaign. Did you make one on another device, in another browser, or at another web
          address? Press “Save current campaign” there, in My account → Backups. Then open it here.
        </p>
      )}
    </>
  )
}

/** Nobody is left who could open what is here: whoever comes may have it, except from a player. */
function ClaimCampaign({ user, variant, isBusy, take }: ClaimCampaignProps) {
  const [password, setPassword] = useState('')
  // The claim asks the same question again before it checks the password, so the field shows in
  // just the cases where its content is used. Otherwise the claim ignores what is passed.
  const isLocked = asksPassword(user)
  const claim = () => {
    take(() => claimDeviceCampaign(user, password))
  }
  // A way round the claim is offered where a player has this campaign, or where the account
  // already owns another one here.
  return (
    <>
      <Form className="grid justify-items-center gap-3" onSend={claim}>
        {isLocked && <PasswordField label="Campaign password" value={password} onChange={setPassword} />}
        <Button type="submit" variant={variant} disabled={isBusy}>
          Claim this device’s existing DM campaign
        </Button>
      </Form>
      {isLocked && (
        <p className="small hint">
          A player has had this campaign, so it asks for its password. Forgot it? Whoever runs this server can help:{' '}
          <TextLink href="/help#recovery">Locked out of your account</TextLink>
        </p>
      )}
      <p className="small hint">
        Existing device saves are preserved. Claiming enables offline DM play; start a room to save the shared campaign
        to your account.
      </p>
      {(isWithPlayer() || findOwnCampaign(user.id)) && (
        <OpenOwn {...{ userId: user.id, isBusy, take }} variant="secondary" />
      )}
    </>
  )
}

interface OpenOwnProps extends Pick<ClaimCampaignProps, 'variant' | 'isBusy' | 'take'> {
  userId: string
}

function OpenOwn({ userId, variant, isBusy, take }: OpenOwnProps) {
  // Serves the label alone. The press looks again, and so opens whichever own campaign was used
  // last by then, or creates one if there is none.
  const own = findOwnCampaign(userId)
  return (
    <Button variant={variant} disabled={isBusy} onClick={() => take(() => openOwnCampaign(userId))}>
      {own ? `Open “${own.name}”` : 'Open a campaign of your own on this device'}
    </Button>
  )
}
