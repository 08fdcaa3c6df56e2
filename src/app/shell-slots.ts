import { OfflineNotice } from '#shell/connection/offline-notice.tsx'
import type { ShellSlots } from '#shell/frame/shell-slots.ts'
import { PreviewBanner } from '#shell/preview/preview-banner.tsx'

/** The places that have a screen by now. */
const built = new Set(['/', '/party'])

/** What the application puts into the frame of its screens. */
export const shellSlots: ShellSlots = {
  hasScreen: (href) => built.has(href.split('?')[0] ?? ''),
  headerStates: [],
  headerTools: [],
  notices: [OfflineNotice, PreviewBanner],
}
