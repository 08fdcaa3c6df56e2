import { readValue } from '#platform/device-values.ts'
import { nativeApiOrigin } from '#platform/app-origins.ts'
import { isLent } from '#storage/device/whose.ts'
import { accountTokenKey } from './account-markers.ts'
import { ensureInstallCheck, installCheckDone } from './install-check.ts'

const apiPath = /^\/(?:_serverFn|api\/room-image)\//

declare global {
  interface Window {
    __coinreckonMobileApi?: true
  }
}

/** Where a request for the API goes; undefined for every other request. */
function nativeApiUrl(url: string, pageOrigin: string): string | undefined {
  const path = url.startsWith(pageOrigin) ? url.slice(pageOrigin.length) : url
  return apiPath.test(path) ? nativeApiOrigin + path : undefined
}

/**
 * Sends the page's server functions and shared pictures to the API, which may have another origin than the page, and
 * says who is signed in. Installed once per window.
 */
export function installNativeFetch(): void {
  if (typeof window === 'undefined' || window.__coinreckonMobileApi) return
  window.__coinreckonMobileApi = true
  void ensureInstallCheck()
  const send = window.fetch.bind(window)
  window.fetch = async (input, init) => {
    const request = input instanceof Request ? input : undefined
    const url = nativeApiUrl(input instanceof Request ? input.url : input.toString(), window.location.origin)
    if (url === undefined) return send(input, init)
    const headers = new Headers(init?.headers ?? request?.headers)
    // The check may drop a token that was left behind: it is read only afterwards.
    if (!installCheckDone()) await ensureInstallCheck()
    const token = readValue(accountTokenKey)
    if (token && !isLent()) headers.set('authorization', `Bearer ${token}`)
    return send(request ? new Request(url, request) : url, { ...init, headers })
  }
}
