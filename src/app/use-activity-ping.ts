import { type AnyRouter, useRouter } from '@tanstack/react-router'
import { useEffect } from 'react'
import { anybodysKey, keepValue, readValue } from '#platform/device-values.ts'
import { activeAccountKey } from '#rooms/account-service/account-markers.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { keepDeviceProof } from '#rooms/account-service/device-proofs.ts'
import { isLent } from '#storage/device/whose.ts'

const checkedKey = anybodysKey('coinreckon.activity.checked.v1')
const pause = 240_000

/** Lets the account's friends know that somebody is there, now and then and only while the page is looked at. */
export function useActivityPing(isOn: boolean): void {
  const router = useRouter()
  useEffect(() => {
    if (!isOn) return undefined
    const tell = () => tellActivity(router)
    tell()
    const timer = setInterval(tell, pause)
    document.addEventListener('visibilitychange', tell)
    return () => {
      clearInterval(timer)
      document.removeEventListener('visibilitychange', tell)
    }
  }, [isOn, router])
}

function tellActivity(router: AnyRouter): void {
  const now = Date.now()
  const last = Number(readValue(checkedKey, 'sessionStorage'))
  // A player who was lent the device isn't its DM.
  const isAbsent = document.visibilityState !== 'visible' || readValue(activeAccountKey) !== 'yes' || isLent()
  if (isAbsent || now - last < pause) return
  keepValue(checkedKey, String(now), 'sessionStorage')
  // Whoever is offline is simply not seen.
  accountRequest('activity').then(
    ({ deviceProof, noticeAt, reportedAt }) => {
      keepDeviceProof(deviceProof)
      if (noticeAt) void import('./staff-toasts.ts').then(({ tellNotice }) => tellNotice(router, noticeAt))
      if (reportedAt) void import('./staff-toasts.ts').then(({ tellReported }) => tellReported(router, reportedAt))
    },
    () => {},
  )
}
