import { startTransition, useOptimistic, useRef, useState } from 'react'
import { Refusal } from '#model/base/refusal.ts'
import type { AudioLibrary } from '../library/audio-library.ts'
import { localAudio } from '../local-audio.ts'

type AudioEdit = (library: AudioLibrary) => unknown

export interface AudioChanges {
  /** The library with what is still being kept. */
  library: AudioLibrary
  isBusy: boolean
  /** What came of the last change; `isRefused` when nothing did. */
  status: string
  isRefused: boolean
  /** Changes the library and says whether it was kept. Edits follow one another, so nothing has to wait for them. */
  edit: (change: AudioEdit) => Promise<boolean>
  /** For what would count twice when pressed twice. */
  once: (action: () => Promise<void>, done?: string) => Promise<boolean>
}

const nothing = { status: '', isRefused: false }

export function useAudioChanges(stored: AudioLibrary): AudioChanges {
  const underWay = useRef(0)
  const isSending = useRef(false)
  const [isBusy, setBusy] = useState(false)
  const [outcome, setOutcome] = useState(nothing)
  const [library, preview] = useOptimistic(stored, edited)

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

  function edit(change: AudioEdit): Promise<boolean> {
    const keeping = run(() => localAudio.save((kept) => void change(kept)))
    startTransition(async () => {
      preview(change)
      await keeping
    })
    return keeping
  }

  async function once(action: () => Promise<void>, done?: string): Promise<boolean> {
    if (isSending.current) return false
    isSending.current = true
    const isKept = await run(action, done)
    isSending.current = false
    return isKept
  }

  return {
    library,
    isBusy,
    ...outcome,
    edit,
    once,
  }
}

function edited(library: AudioLibrary, change: AudioEdit): AudioLibrary {
  const draft = structuredClone(library)
  change(draft)
  return draft
}
