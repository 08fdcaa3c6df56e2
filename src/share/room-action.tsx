import { createContext, type ReactNode, useContext, useRef } from 'react'
import { toast } from '#platform/toasts.ts'
import { reportFailure } from '#ledger/run.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { askConfirm, type ConfirmOptions, type SaveCopy } from '#platform/dialogs.ts'
import { onePress } from '#platform/one-press.ts'
import { useIsOnline } from '#platform/online-status.ts'
import { useTakesLong } from '#platform/use-takes-long.ts'
import { loadRoomTools, type RoomTools } from '#rooms/resume-room.ts'
import { getRoomState } from '#rooms/room-state-store.ts'
import { useAction } from '#shell/use-action.ts'
import { assertNotPreviewing } from '#storage/state/preview.ts'

type RoomChange = (room: RoomTools) => unknown
interface RoomQuestion extends Pick<ConfirmOptions, 'title' | 'body' | 'confirmLabel'> {
  copy?: SaveCopy
}

interface RoomActions {
  /** Something is being done in the room: nothing else begins meanwhile. */
  isBusy: boolean
  isOnline: boolean
  /** Nothing can be done there now, for want of an answer or a connection. */
  isLocked: boolean
  /** Does something, and tells how it went. */
  runRoomAction: (action: () => unknown, doneText?: string) => Promise<void>
  /** The same with all that can be done in a room. */
  changeRoom: (change: RoomChange, doneText?: string) => Promise<void>
  /** The same for what others feel: it is asked first. */
  changeWhenSure: (question: RoomQuestion, change: RoomChange, doneText?: string) => Promise<void>
}

const RoomActionContext = createContext<RoomActions | undefined>(undefined)

export function useRoomActions(): RoomActions {
  const actions = useContext(RoomActionContext)
  if (!actions) throw new Error('There is no RoomActionProvider around this.')
  return actions
}

/** Lets the buttons inside it do one thing at a time. */
export function RoomActionProvider({ children }: { children: ReactNode }) {
  const { joined, lastSync, error } = useRoomState()
  const isOnline = useIsOnline()
  // A second press can come before the screen has been drawn again.
  const running = useRef(false)
  const { isBusy, whileBusy } = useAction()
  const runRoomAction: RoomActions['runRoomAction'] = async (action, doneText) => {
    if (running.current) return
    running.current = true
    const act = async () => {
      assertNotPreviewing()
      await action()
    }
    const isDone = await whileBusy(() => onePress(() => reportFailure(act, 'The room could not be reached.')))
    if (isDone && doneText) toast.success(doneText)
    running.current = false
  }
  const changeRoom: RoomActions['changeRoom'] = (change, doneText) =>
    runRoomAction(async () => {
      const room = await loadRoomTools()
      await room.askIfLost(() => change(room))
    }, doneText)
  const changeWhenSure: RoomActions['changeWhenSure'] = async (question, change, doneText) => {
    const { code, seatId } = getRoomState()
    if (!(await askConfirm({ tone: 'danger', copy: null, ...question }))) return
    // The seat may have ended under the question, or gone on in another tab: whoever meant to close the room has to know.
    const now = getRoomState()
    if (now.code === code && now.seatId === seatId) await changeRoom(change, doneText)
    else toast.info('Nothing was done there: this window isn’t in that room any more.')
  }
  // Nobody waits for a room that has refused: there are ways out of it, and into others.
  const isLocked = isBusy || !isOnline || (joined && lastSync === 0 && !error)
  return (
    <RoomActionContext value={{ isBusy, isOnline, isLocked, runRoomAction, changeRoom, changeWhenSure }}>
      {children}
    </RoomActionContext>
  )
}

/** After this long, whoever waits wonders whether anything still happens. */
const patience = 5000

/** Stands at a button that waits for the room: an answer may still come. */
export function StillWaiting({ isWaiting }: { isWaiting: boolean }) {
  const isLate = useTakesLong(isWaiting, patience)
  return (
    <p role="status" className="small hint empty:hidden">
      {isLate && 'The server is slow to answer. Still waiting…'}
    </p>
  )
}
