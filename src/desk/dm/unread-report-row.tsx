/*
 * Links the DM to the report of a session that ended with messages unread, as a single row that
 * depends on useUnreadReport alone.
 */
import { useUnreadReport } from '#shell/chat/use-chat-unread.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { journalSessionHref } from '#shell/links/journal-anchors.ts'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'

/** What players wrote and the DM hadn't read when the last session ended. */
export function UnreadReportRow() {
  const { report, isInChat } = useUnreadReport()
  // While isInChat is set there is no row, even if a report is there.
  if (!report || isInChat) return null
  return (
    <AppLink href={journalSessionHref(report.id)} className="waiting-row">
      <NavigationEmblem icon="message" size={32} />
      <span>Unread messages</span>
      <strong>{report.name}</strong>
      <span className="link">
        Open session report <span className="arrow">→</span>
      </span>
    </AppLink>
  )
}
