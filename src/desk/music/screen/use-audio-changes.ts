import { useRef, useState } from 'react'
import { Refusal } from '#model/base/refusal.ts'
import type { AudioChange } from '../library/local-audio-store.ts'
import { localAudio } from '../local-audio.ts'

export interface AudioChanges {
  isBusy: boolean
  /** What came of the last change; `isRefused` when nothing did. */
  status: string
  isRefused: boolean
  /** Changes the library; says whether it was kept. Changes follow one another, so nothing has to wait for them. */
  edit: (change: AudioChange) => Promise<boolean>
  /** The same for what would count twice when pressed twice. */
  once: (action: () => Promise<void>, done?: string) => Promise<boolean>
}

const nothing = { status: '', isRefused: false }

export function useAudioChanges(): AudioChanges {
  const underWay = useRef(0)
  const [isBusy, setBusy] = useState(false)
  const [outcome, setOutcome] = useState(nothing)

  async function run(action: () => Promise<void>, done = 'Saved on this device.'): Promise<boolean> {
    underWay.current += 1
    setBusy(true)
    setOutcome(nothing)
    try {
      await action()
      setOutcome({ status: done, isRefused: false })
      return true
    } catch (error) {
      const status = error instanceof Refusal ? error.message : 'Audio change could not be saved.'
      setOutcome({ status, isRefused: true })
      return false
    } finally {
      underWay.current -= 1
      setBusy(underWay.current > 0)
    }
  }

  return {
    isBusy,
    ...outcome,
    edit: (change) => run(() => localAudio.save(change)),
    once: async (action, done) => underWay.current === 0 && run(action, done),
  }
}
