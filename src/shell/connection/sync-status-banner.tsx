import { useLocation } from '@tanstack/react-router'
import { ChevronUp } from 'lucide-react'
import { type ChangeEvent, useEffect, useRef, useState } from 'react'
import { clsx } from 'clsx'
import { toast } from '#platform/toasts.ts'
import { reportFailure } from '#ledger/run.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { otherVersion } from '#contract/app-version.ts'
import { countOf } from '#model/base/text.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { reloadWithResume } from '#platform/navigation-resume.ts'
import { onePress } from '#platform/one-press.ts'
import { useIsOnline } from '#platform/online-status.ts'
import { useBetweenTaps } from '#platform/use-between-taps.ts'
import { loadRoomTools, type RoomTools } from '#rooms/resume-room.ts'
import { listPendingCommands } from '#rooms/room-state-store.ts'
import { canSendAgain, isRoomFullySynced, roomStatusLines, roomSyncWarning } from '#rooms/status/room-status.ts'
import type { RoomState } from '#storage/state/room-state.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { TextLink } from '../links/text-link.tsx'
import { ArrowLink } from '../links/arrow-link.tsx'
import { offlineText, tellsOfRoom } from './offline-notice.tsx'
import { discardWhenSure } from './discard-when-sure.ts'
import { useSettledRoom } from './use-settled-room.ts'
import './sync-status-banner.css'

/** The same above every screen that doesn't tell it itself. */
export function SyncNotice() {
  const isTold = useLocation({ select: ({ pathname }) => tellsOfRoom(pathname) })
  return isTold ? null : <SyncStatusBanner compact collapseHealthy />
}

interface SyncStatusBannerProps {
  /** Leaves what can be done about it to the hub. */
  compact?: boolean
  /** Says nothing while the room has everything. On a phone it is a line above the tab bar, which opens. */
  collapseHealthy?: boolean
}

const endTurn = async (room: RoomTools) => {
  await room.endTurn()
  toast.success('Turn ended.')
}

const run = (action: (room: RoomTools) => unknown) =>
  void onePress(() => reportFailure(async () => action(await loadRoomTools()), 'Action failed.'))

/** What the room doesn't have yet, and what is left of rooms that are gone. */
export function SyncStatusBanner({ compact = false, collapseHealthy = false }: SyncStatusBannerProps) {
  const now = useRoomState()
  const settled = useSettledRoom()
  const room = compact ? settled : now
  const isOnline = useIsOnline()
  const { joined, recoveries, unverifiedRecoveries, pending, error } = room
  const isCalm = isRoomFullySynced(room, isOnline)
  const isQuiet = useBetweenTaps(collapseHealthy && isCalm)
  if (isQuiet) return null
  const hasKept = recoveries.length > 0 || unverifiedRecoveries > 0
  if (!joined && !hasKept) return null
  const { mode, room: place, play, turn, save } = roomStatusLines(room, { online: isOnline })
  const warning = roomSyncWarning(room, { online: isOnline })
  const isCutOff = error !== '' || !isOnline
  const isStuck = pending > 0 || error !== ''
  // A phone shows this alone: that the room has everything would hide what it never got.
  const saved = hasKept && !isStuck && !isCutOff ? 'Unsent actions are kept here' : save
  const canRetry = canSendAgain(room)
  const canEndTurn = isOnline && room.lastSync > 0 && room.mine && !room.live && !room.viewOnly
  return (
    <aside
      className={clsx('sync', collapseHealthy && 'sync--docked', !compact && 'sync--full')}
      // Where it always stands, it would be read with each opening of a panel. `HeardRoom` says how play goes.
      aria-live={isCalm ? 'off' : 'polite'}
      aria-label="Sync status"
    >
      {collapseHealthy && joined && (
        <DockLine text={room.viewOnly && isOnline && !isStuck ? play : [turn, saved].filter(Boolean).join(' · ')} />
      )}
      {compact && joined && !isOnline && <p>{offlineText()}</p>}
      {recoveries.map((copy) => (
        <RecoveryCopy key={copy.id} {...copy} />
      ))}
      {unverifiedRecoveries > 0 && <UnverifiedRecoveries />}
      {joined && (
        // With each action in a turn it counts one more. What matters of it, the warning says, and only once.
        <p className="sync-state" aria-live={warning ? 'off' : undefined}>
          <span>{[mode, place, play, turn, save].filter(Boolean).join(' · ')}</span>
          <TextLink href="/share">Multiplayer</TextLink>
        </p>
      )}
      {warning && <p className="font-semibold">{warning}</p>}
      {compact && joined && isOnline && <ErrorLine role="status">{error}</ErrorLine>}
      {joined && compact && isStuck && (
        <div className="actions">
          <ReloadButton />
          {canEndTurn && <Button onClick={() => run(endTurn)}>Submit changes & end turn</Button>}
          {canRetry && (
            <Button variant="secondary" onClick={() => run((tools) => tools.submitPending())}>
              Retry
            </Button>
          )}
          <ArrowLink href="/share#connection-recovery">Pending changes</ArrowLink>
        </div>
      )}
      {joined && !compact && (
        <>
          <PendingActions />
          <ErrorLine>{error}</ErrorLine>
          {(isStuck || isCutOff) && <PendingButtons canRetry={canRetry} hasFailed={isCutOff} />}
        </>
      )}
    </aside>
  )
}

/** The browser's own is missing where the application was opened from a phone's home screen. */
function ReloadButton() {
  return useRoomState().error === otherVersion && <Button onClick={reloadWithResume}>Reload the page</Button>
}

/** On a phone, all that shows until somebody wants to know more. */
function DockLine({ text }: { text: string }) {
  const [isOpen, setOpen] = useState(false)
  return (
    <button type="button" className="sync-line" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
      <i className="dot dot--off" />
      <span>{text}</span>
      <ChevronUp className="ico" aria-hidden />
    </button>
  )
}

function RecoveryCopy({ id, code, pending, lines = [] }: RoomState['recoveries'][number]) {
  const discard = async () => {
    const isSure = await askConfirm({
      title: 'Discard unsent recovery?',
      body: 'These actions never reached the campaign.',
      tone: 'danger',
      copy: async () => (await loadRoomTools()).exportRecoveryCopy(id),
      confirmLabel: 'Discard',
    })
    if (isSure) run((room) => room.discardRecoveryCopy(id))
  }
  return (
    <>
      <p className="font-semibold">
        Campaign access ended. {countOf(pending, 'unsent action remains', 'unsent actions remain')} in this document for
        room {code}. Export before closing or reloading.
      </p>
      {lines.length > 0 && (
        <Disclosure variant="inline" summary="What to do again">
          <ol className="pending-commands">
            {lines.map((line, index) => (
              <li key={index}>{line}</li>
            ))}
          </ol>
        </Disclosure>
      )}
      <div className="actions">
        <Button variant="secondary" onClick={() => run((room) => room.exportRecoveryCopy(id))}>
          Export unsent recovery
        </Button>
        <Button variant="ghost" onClick={() => void discard()}>
          Discard recovery copy
        </Button>
      </div>
    </>
  )
}

/** Copies from before accounts, of which nobody knows yet whose they are. */
function UnverifiedRecoveries() {
  const { unverifiedRecoveries: count, legacyRecoveryChecked } = useRoomState()
  return (
    <p>
      {countOf(count, 'older recovery copy is', 'older recovery copies are')} preserved on this device.{' '}
      {legacyRecoveryChecked ? (
        <>
          Ownership could not be confirmed with this account.{' '}
          <TextLink href="/account">Review device recovery copies in My account</TextLink> The copies remain private and
          unchanged.
        </>
      ) : (
        <>
          <TextLink href="/account">Verify ownership in My account</TextLink> to get back what is yours.
        </>
      )}
    </p>
  )
}

function PendingActions() {
  const isAddressed = useLocation({ select: ({ hash }) => ['pending-changes', 'connection-recovery'].includes(hash) })
  const section = useRef<HTMLDetailsElement>(null)
  const file = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (isAddressed) section.current?.scrollIntoView({ block: 'start' })
  }, [isAddressed])
  const lines = usePendingLines()
  const importFile = ({ currentTarget }: ChangeEvent<HTMLInputElement>) => {
    const [chosen] = currentTarget.files ?? []
    currentTarget.value = ''
    if (chosen)
      run(async (room) => {
        const taken = await room.importRecoveryFile(chosen)
        // What the room refuses tells it itself.
        if (taken > 0) toast.success(`Recovery file imported: ${countOf(taken, 'action')}.`)
      })
  }
  return (
    <Disclosure
      ref={section}
      id="pending-changes"
      summary="Pending actions and recovery"
      variant="inline"
      open={isAddressed}
    >
      {lines.length === 0 && <p>No pending actions.</p>}
      <ol className="pending-commands">
        {lines.map(({ id, line }) => (
          <li key={id}>{line}</li>
        ))}
      </ol>
      <Button variant="secondary" onClick={() => file.current?.click()}>
        Import recovery file
      </Button>
      <input
        ref={file}
        type="file"
        hidden
        accept="application/json,.json"
        aria-label="Import recovery file"
        onChange={importFile}
      />
    </Disclosure>
  )
}

/** What waits, in words; the names of things are in the campaign. */
function usePendingLines() {
  const commands = listPendingCommands()
  const ids = commands.map(({ id }) => id).join(' ')
  const [told, setTold] = useState<{ ids: string; lines: string[] }>()
  useEffect(() => {
    if (!ids) return undefined
    let isCurrent = true
    const tell = async () => {
      const lines = await (await loadRoomTools()).describePendingActions()
      if (isCurrent) setTold({ ids, lines })
    }
    void reportFailure(tell)
    return () => {
      isCurrent = false
    }
  }, [ids])
  return commands.map(({ id }, index) => ({ id, line: (told?.ids === ids && told.lines[index]) || '…' }))
}

/** What comes of it: the DM goes on alone with the campaign, a player has no other. */
const disconnected = {
  dm: 'The room stays open without you, and what you do on this device from then on doesn’t reach it. To go back, open the campaign from My account, then press “Import recovery file” in Multiplayer.',
  player:
    'This does not close the server room or release your character; the DM may need to release it before you rejoin.',
}

function PendingButtons({ canRetry, hasFailed }: { canRetry: boolean; hasFailed: boolean }) {
  const { role } = useRoomState()
  const disconnect = async () => {
    const isSure = await askConfirm({
      title: 'Disconnect from this campaign?',
      body: `A recovery file of your pending actions will download first. ${disconnected[role]}`,
      tone: 'danger',
      // It is downloaded anyway.
      copy: null,
      confirmLabel: 'Export and disconnect',
    })
    if (isSure) run((room) => room.disconnectWithRecovery())
  }
  return (
    <div className="actions">
      <ReloadButton />
      {canRetry && <Button onClick={() => run((room) => room.submitPending())}>Retry</Button>}
      <Button variant="secondary" onClick={() => run((room) => room.exportPendingActions())}>
        Export pending actions
      </Button>
      <Button variant="ghost" onClick={() => run(discardWhenSure)}>
        Discard pending actions
      </Button>
      {hasFailed && (
        <Button variant="ghost" onClick={() => void disconnect()}>
          Disconnect with recovery copy
        </Button>
      )}
    </div>
  )
}
