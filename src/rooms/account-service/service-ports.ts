/**
 * What the account client needs from those who start it: where the server is, and what only the phone app has. A
 * browser has neither an install id nor a widget.
 */
interface AccountServicePorts {
  /** Empty while pages and API share one origin. */
  apiOrigin: string
  readInstallId(): Promise<string>
  /** Takes the owner's home-screen widget off the account that this token belongs to. */
  disconnectOwnerWidget(expectedToken: string): Promise<void>
}

export const accountServicePorts: AccountServicePorts = {
  apiOrigin: '',
  readInstallId: () => Promise.resolve(''),
  disconnectOwnerWidget: () => Promise.resolve(),
}

/** Called at start-up, before the first request. */
export function connectAccountService(ports: Partial<AccountServicePorts>): void {
  Object.assign(accountServicePorts, ports)
}
