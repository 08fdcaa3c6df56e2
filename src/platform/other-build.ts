/** Whether the server has another build by now than the one that this page came with. */
export async function isOfEarlierBuild(): Promise<boolean> {
  const scripts = globalThis.document?.querySelectorAll<HTMLScriptElement>('script[type=module][src]') ?? []
  if (scripts.length === 0) return false
  try {
    const page = await fetch('/party', { cache: 'no-cache', signal: AbortSignal.timeout(5000) })
    const text = await page.text()
    return page.ok && Array.from(scripts).some(({ src }) => !text.includes(new URL(src).pathname))
  } catch {
    return false
  }
}
