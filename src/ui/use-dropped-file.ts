import { useEffect, useEffectEvent } from 'react'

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

/** Takes what is dropped anywhere on the page. */
export function useDroppedFile(isOn: boolean, take: (file: File, all: readonly File[]) => void): void {
  const hear = useEffectEvent((event: DragEvent) => {
    const { dataTransfer } = event
    if (!dataTransfer || !hasFiles(event)) return
    event.preventDefault()
    dataTransfer.dropEffect = 'copy'
    const files = [...dataTransfer.files]
    if (event.type === 'drop' && files[0]) take(files[0], files)
  })
  useEffect(() => {
    if (!isOn) return undefined
    const listening = new AbortController()
    for (const type of deeds) window.addEventListener(type, (event) => hear(event), { signal: listening.signal })
    return () => listening.abort()
  }, [isOn])
}
