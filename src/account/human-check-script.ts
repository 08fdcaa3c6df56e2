/** What the outside service's script puts on the page. */
export interface HumanCheckService {
  render(container: HTMLElement, options: HumanCheckOptions): string
  reset(widget: string): void
  remove(widget: string): void
}

interface HumanCheckOptions {
  sitekey: string
  action: string
  theme: 'auto'
  size: 'compact' | 'flexible'
  callback: (token: string) => void
  'expired-callback': () => void
  /** True: the fault has been told, the service need not. */
  'error-callback': () => boolean
}

declare global {
  interface Window {
    turnstile?: HumanCheckService
  }
}

const address = 'https://challenges.cloudflare.com/turnstile/v0/api.js?render=explicit'

let loading: Promise<HumanCheckService> | undefined

/** Loads the service's script once; after a failure, the next call tries again. */
export function loadHumanCheckScript(): Promise<HumanCheckService> {
  if (window.turnstile) return Promise.resolve(window.turnstile)
  loading ??= new Promise((done, fail) => {
    const script = document.createElement('script')
    script.src = address
    script.async = true
    const giveUp = () => {
      loading = undefined
      script.remove()
      fail(new Error('The human check could not be loaded.'))
    }
    script.onload = () => (window.turnstile ? done(window.turnstile) : giveUp())
    script.onerror = giveUp
    document.head.append(script)
  })
  return loading
}
