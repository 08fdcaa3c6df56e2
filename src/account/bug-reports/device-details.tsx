/*
 * Collects facts about the device for a bug report and lists them as pairs of name and value. The
 * list follows the object's own keys, so a fact added to the reader shows up without a change
 * here.
 */
import { appVersion } from '#contract/app-version.ts'
import type { DeviceDetails } from '#contract/accounts/reports-operations.ts'
import { isPhoneApp, phonePlatform } from '#platform/phone-bridge.ts'
import { clientKind } from '#site/client-kind.ts'

/** What a member may add to a report about the device. */
export function readDeviceDetails(): DeviceDetails {
  // Without a browser window there is no navigator or viewport to read, so the details stay empty.
  if (typeof window === 'undefined') return {}
  return {
    appVersion,
    platform: clientKind(isPhoneApp(), phonePlatform()),
    browser: navigator.userAgent.slice(0, 350),
    viewport: `${window.innerWidth} × ${window.innerHeight}`,
  }
}

export function DeviceDetailList({ details }: { details: DeviceDetails }) {
  return (
    <dl className="lines small">
      {Object.entries(details).map(([name, value]) => (
        <div key={name}>
          <dt className="flex-none">{name}</dt>
          <dd className="text-right wrap-anywhere">{value}</dd>
        </div>
      ))}
    </dl>
  )
}
