import { createElement } from 'react'
import { OfflineNotice } from '#shell/connection/offline-notice.tsx'
import { LeftRoomSlot, RoomPillSlot, SyncNoticeSlot, TurnNoticeSlot } from '#shell/connection/room-slots.tsx'
import { SessionEndedNotice } from '#shell/connection/session-ended-notice.tsx'
import { MessagesLink } from '#shell/frame/header-links.tsx'
import { ManagementButton } from '#shell/frame/management-button.tsx'
import { RemovedNotice } from '#shell/frame/removed-notice.tsx'
import type { ShellSlots } from '#shell/frame/shell-slots.ts'
import { CommandPaletteHost } from '#shell/palette/command-palette-host.tsx'
import { CommandPaletteTrigger } from '#shell/palette/command-palette-trigger.tsx'
import { PreviewBanner } from '#shell/preview/preview-banner.tsx'
import { SessionChip } from '#shell/session/session-chip.tsx'
import { SessionSheetHost } from '#shell/session/session-sheet-host.tsx'
import { PlayerDisplayButton } from '#tabletop/display/player-display-button.tsx'
import { dialogOnPress } from '#ui/dialogs/dialog-on-press.tsx'

/** Other campaigns are looked for seldom. */
const CampaignSwitcher = dialogOnPress(
  async () => (await import('#desk/campaigns/campaign-switcher.tsx')).CampaignSwitcher,
)

const ManagementDialog = dialogOnPress(
  async () => (await import('#desk/settings/management/management-dialog.tsx')).ManagementDialog,
)

const PlayerDisplayTool = () => createElement(PlayerDisplayButton, { icon: true })

/** What the application puts into the frame of its screens. */
export const shellSlots: ShellSlots = {
  CampaignSwitcher,
  ManagementDialog,
  headerStates: [SessionChip, RoomPillSlot, SessionSheetHost, CommandPaletteHost],
  headerTools: [CommandPaletteTrigger, PlayerDisplayTool, MessagesLink, ManagementButton],
  notices: [
    RemovedNotice,
    OfflineNotice,
    SessionEndedNotice,
    LeftRoomSlot,
    SyncNoticeSlot,
    TurnNoticeSlot,
    PreviewBanner,
  ],
}
