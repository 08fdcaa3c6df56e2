import { useEffect, useEffectEvent } from 'react'
import { toast } from '#platform/toasts.ts'

const deeds = ['dragover', 'drop'] as const

const hasFiles = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes('Files') === true

/**
 * The browser would leave the page, with all that plays there, for a file that misses its field. Firefox also does for a
 * link, and for a picture of another page.
 */
export function refuseStrayDrops(): void {
  for (const type of deeds)
    document.addEventListener(type, (event) => {
      const { target, dataTransfer } = event
      const takers = hasFiles(event) ? '[type=file]' : 'input, textarea'
      if (!dataTransfer || (target instanceof Element && target.matches(takers))) return
      event.preventDefault()
      dataTransfer.dropEffect = 'none'
    })
}

/** Takes what is dropped anywhere on the page, one at a time. */
export function useDroppedFile(isOn: boolean, take: (file: File) => void): void {
  useDroppedFiles(isOn, ([file, ...others]) => {
    take(file)
    if (others.length > 0) toast.info(`Only “${file.name}” was taken: drop one file at a time.`)
  })
}

/** The same for whoever takes in all of them. */
export function useDroppedFiles(isOn: boolean, take: (files: readonly [File, ...File[]]) => void): void {
  const hear = useEffectEvent((event: DragEvent) => {
    const { dataTransfer } = event
    if (!dataTransfer || !hasFiles(event)) return
    event.preventDefault()
    dataTransfer.dropEffect = 'copy'
    const [file, ...others] = dataTransfer.files
    if (event.type === 'drop' && file) take([file, ...others])
  })
  useEffect(() => {
    if (!isOn) return undefined
    const listening = new AbortController()
    for (const type of deeds) window.addEventListener(type, (event) => hear(event), { signal: listening.signal })
    return () => listening.abort()
  }, [isOn])
}
