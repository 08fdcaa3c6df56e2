import { useState } from 'react'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { useStored } from '#platform/store.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { useChanged } from '#platform/use-changed.ts'
import { useCommandForm } from '#shell/use-command-form.ts'
import { type SceneChanges, useSceneChanges } from './scene-changes.ts'
import type { ToolDesk } from './scene-tool.ts'

const silence = { notice: '', error: '' }

/** What the tools send, one at a time or each in its turn, and what is told of it. */
export function useMapCommands(map: MapRecord, isDm: boolean) {
  const {
    send,
    isBusy: isSending,
    ...form
  } = useCommandForm({
    done: 'Map updated.',
    failed: 'The map action couldn’t be completed. Your draft is retained.',
  })
  const { scene, change, error } = useSceneChanges(map)
  const refusal = useStored(error)
  const room = useRoomLink()
  const isWaiting = room.joined && !room.mine
  const isLocked = room.viewOnly === true || isWaiting
  // Players move their tokens on anybody's turn: in a fight, its order decides.
  const isClosed = room.viewOnly === true || (isWaiting && isDm)
  const isBusy = isSending || isClosed

  /** What became of the last action is news only on its own map, and until something else is done. */
  const [toldOn, setToldOn] = useState('')
  if (useChanged(map.id)) setToldOn('')
  const hush = () => setToldOn('')
  const told = toldOn === map.id ? { notice: form.notice, error: form.error } : silence
  const act: ToolDesk['act'] = (command, onSuccess, doneText) => {
    if (isBusy) return
    error.write('')
    setToldOn(map.id)
    void send(
      () => (typeof command === 'function' ? command() : command),
      (outcome) => onSuccess?.(outcome),
      doneText,
    )
  }
  return {
    isSending,
    isLocked,
    isBusy,
    isClosed,
    scene,
    act,
    change: (next: Parameters<SceneChanges['change']>[0]) => {
      if (isLocked) return false
      hush()
      return change(next)
    },
    refuse: error.write,
    told: refusal ? { notice: '', error: refusal } : told,
    hush,
  }
}
