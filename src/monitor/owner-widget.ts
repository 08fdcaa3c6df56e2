import { must } from '#model/base/refusal.ts'
import { readValue } from '#platform/device-values.ts'
import { appPlugin, disconnectOwnerWidget, type OwnerWidgetPlugin } from '#platform/phone-bridge.ts'
import { accountTokenKey } from '#rooms/account-service/account-markers.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'

/*
 * The widget on the owner's home screen has a session of its own, which opens the monitor's snapshot and nothing else.
 */

const tokenOf = async (widget: OwnerWidgetPlugin) =>
  (await widget.sessionToken().catch((): { token?: string } => ({}))).token

/** Gives the widget a new session; the one before ends with it. */
export async function connectOwnerWidget(widget: OwnerWidgetPlugin): Promise<void> {
  must(readValue(accountTokenKey), 'Sign in to your owner account first.')
  const previousToken = await tokenOf(widget)
  const { token } = await accountRequest('owner/monitor/widget-session', {
    action: 'create',
    ...(previousToken && { previousToken }),
  })
  must(token, 'The widget session could not be opened.')
  await widget.connect({ token })
}

/** Ends the widget's session here, and on the server if that can be reached. */
export async function endWidgetSession(widget: OwnerWidgetPlugin): Promise<void> {
  const { connected } = await widget.status()
  const token = connected && (await tokenOf(widget))
  if (token) await accountRequest('owner/monitor/widget-session', { action: 'revoke', token }).catch(() => {})
  await disconnectOwnerWidget()
}

/** Calls back whenever somebody comes back to the phone app; gives the way to stop. */
export function onAppResume(callback: () => void): () => void {
  const listening = appPlugin()?.addListener('resume', callback)
  return () => void listening?.then((listener) => listener.remove()).catch(() => {})
}
