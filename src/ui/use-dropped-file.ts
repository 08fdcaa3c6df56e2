import { useEffect, useEffectEvent } from 'react'

/** Takes a file that is dropped anywhere on the page; the browser would leave the page for it. */
export function useDroppedFile(isOn: boolean, take: (file: File) => void): void {
  const hear = useEffectEvent((event: DragEvent) => {
    if (!event.dataTransfer?.types.includes('Files')) return
    event.preventDefault()
    const [file] = event.dataTransfer.files
    if (event.type === 'drop' && file) take(file)
  })
  useEffect(() => {
    if (!isOn) return undefined
    const listening = new AbortController()
    for (const type of ['dragover', 'drop'] as const)
      window.addEventListener(type, (event) => hear(event), { signal: listening.signal })
    return () => listening.abort()
  }, [isOn])
}
