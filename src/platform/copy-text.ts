import { must } from '#model/base/refusal.ts'

/**
 * Puts a text on the clipboard. One that has yet to be made is given as a promise, in the press itself: Safari writes
 * nothing that is only asked for afterwards.
 */
export async function copyText(text: string | Promise<string>): Promise<void> {
  const { clipboard } = navigator
  const writing =
    typeof text === 'string'
      ? clipboard?.writeText(text)
      : clipboard?.write?.([
          new ClipboardItem({ 'text/plain': text.then((made) => new Blob([made], { type: 'text/plain' })) }),
        ])
  const isWritten = await writing?.then(
    () => true,
    () => false,
  )
  if (!isWritten) copyByCommand(await text)
}

/**
 * Browsers keep the clipboard from pages on plain connections, or refuse it, but ask there what a copy is to hold. Nothing
 * can be selected for that: while a dialog is open, all else is out of reach.
 */
function copyByCommand(text: string): void {
  let isGiven = false
  const give = (event: ClipboardEvent) => {
    event.clipboardData?.setData('text/plain', text)
    event.preventDefault()
    isGiven = true
  }
  document.addEventListener('copy', give)
  const isCopied = document.execCommand('copy')
  document.removeEventListener('copy', give)
  must(isCopied && isGiven, 'This browser did not let the text be copied.')
}
