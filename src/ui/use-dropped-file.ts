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

/** Takes a file that is dropped anywhere on the page. */
export function useDroppedFile(isOn: boolean, take: (file: File) => void): void {
  const hear = useEffectEvent((event: DragEvent) => {
    const { dataTransfer } = event
    if (!dataTransfer || !hasFiles(event)) return
    event.preventDefault()
    dataTransfer.dropEffect = 'copy'
    const [file] = dataTransfer.files
    if (event.type === 'drop' && file) take(file)
  })
  useEffect(() => {
    if (!isOn) return undefined
    const listening = new AbortController()
    for (const type of deeds) window.addEventListener(type, (event) => hear(event), { signal: listening.signal })
    return () => listening.abort()
  }, [isOn])
}
