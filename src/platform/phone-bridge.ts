import { formatMoment } from './format-moment.ts'
interface PluginListener {
  remove(): Promise<void>
}

/** The app's life on the phone. */
export interface AppPlugin {
  addListener(event: 'resume', listener: () => void): Promise<PluginListener>
  addListener(event: 'backButton', listener: (press: { canGoBack: boolean }) => void): Promise<PluginListener>
  exitApp(): Promise<void>
  getInfo(): Promise<{ version: string }>
}

export interface OwnerWidgetStatus {
  connected: boolean
  /** How many stand on the home screen. */
  installed: number
  /** The home screen lets the app ask for a place on it. */
  pinSupported: boolean
  /** The ids of those placed. */
  mainWidgets: number[]
  companions: number[]
  disconnectReason?: string
  disconnectedAt?: number
}

/** The site owner's home-screen widget. */
export interface OwnerWidgetPlugin {
  installId(): Promise<{ id?: unknown }>
  status(): Promise<OwnerWidgetStatus>
  sessionToken(): Promise<{ token?: string }>
  connect(options: { token: string }): Promise<unknown>
  disconnect(options: { expectedToken?: string }): Promise<unknown>
  /** Hands over the owner's latest snapshot, for as long as the same account is signed in. */
  sync(options: { expectedToken: string; snapshot: object }): Promise<unknown>
  consumeOpenRequest(): Promise<{ open?: boolean; destination?: string }>
  pin(options?: { kind: 'companion' }): Promise<{ requested: boolean }>
  refreshRegistration(): Promise<{ mainAvailable: boolean; companionAvailable: boolean }>
  configure(options: { widgetId: number }): Promise<unknown>
  refresh(): Promise<unknown>
}

interface StatusBarPlugin {
  setStyle(options: { style: 'LIGHT' | 'DARK' }): Promise<void>
  setOverlaysWebView(options: { overlay: boolean }): Promise<void>
}

interface HapticsPlugin {
  impact(options: { style: 'LIGHT' }): Promise<void>
}

/** The phone's own knowledge of its network. */
interface NetworkPlugin {
  getStatus(): Promise<{ connected: boolean }>
  addListener(event: 'networkStatusChange', listener: (status: { connected: boolean }) => void): Promise<PluginListener>
}

/** Lets the user pick a place on the phone; other answers than these leave the file to the page. */
interface SaveFilePlugin {
  save(file: { filename: string; data: string; base64: boolean; mime: string }): Promise<{ action?: string }>
}

interface FilesystemPlugin {
  writeFile(file: { path: string; data: string; directory: 'CACHE'; encoding?: 'utf8' }): Promise<{ uri: string }>
}

interface SharePlugin {
  share(file: { title: string; dialogTitle: string; url: string }): Promise<unknown>
}

/** What the phone app puts on its page. A browser has nothing of it. */
interface PhoneBridge {
  isNativePlatform(): boolean
  getPlatform(): string
  isPluginAvailable(name: string): boolean
  Plugins: {
    App?: AppPlugin
    Filesystem?: FilesystemPlugin
    Haptics?: HapticsPlugin
    Network?: NetworkPlugin
    OwnerWidget?: OwnerWidgetPlugin
    SaveFile?: SaveFilePlugin
    Share?: SharePlugin
    StatusBar?: StatusBarPlugin
  }
}

declare global {
  var Capacitor: PhoneBridge | undefined
}

export function isPhoneApp(): boolean {
  return globalThis.Capacitor?.isNativePlatform() ?? false
}

/** `android` or `ios` in the phone app, else `web`. */
export function phonePlatform(): string {
  return globalThis.Capacitor?.getPlatform() ?? 'web'
}

export function appPlugin(): AppPlugin | undefined {
  return globalThis.Capacitor?.Plugins.App
}

export function hapticsPlugin(): HapticsPlugin | undefined {
  return globalThis.Capacitor?.Plugins.Haptics
}

export function networkPlugin(): NetworkPlugin | undefined {
  return globalThis.Capacitor?.Plugins.Network
}

/** Lets the phone's clock and battery be read on the page's ground. */
export function setStatusBarStyle(appearance: 'light' | 'dark'): void {
  const style = appearance === 'light' ? 'LIGHT' : 'DARK'
  // Some phones have no such bar to style.
  globalThis.Capacitor?.Plugins.StatusBar?.setStyle({ style }).catch(() => {})
}

/** Gives the page the ground behind the phone's clock and battery. */
export function overlayStatusBar(): void {
  globalThis.Capacitor?.Plugins.StatusBar?.setOverlaysWebView({ overlay: true }).catch(() => {})
}

export function hasOwnerWidget(): boolean {
  return globalThis.Capacitor?.isPluginAvailable('OwnerWidget') ?? false
}

export function ownerWidget(): OwnerWidgetPlugin | undefined {
  return hasOwnerWidget() ? globalThis.Capacitor?.Plugins.OwnerWidget : undefined
}

/** Takes the widget off the account that this token belongs to; without one, off whatever account it has. */
export async function disconnectOwnerWidget(expectedToken?: string): Promise<void> {
  await ownerWidget()?.disconnect({ expectedToken })
}

/** Which installation of the phone app this is; empty in a browser. */
export async function readInstallId(): Promise<string> {
  const id = (await ownerWidget()?.installId())?.id
  return typeof id === 'string' ? id : ''
}

/** Why the widget lost its account, and when; empty while it has one. */
export function widgetDisconnectText(status: OwnerWidgetStatus | undefined): string {
  if (!status?.disconnectReason || status.connected) return ''
  const { disconnectReason, disconnectedAt = 0 } = status
  if (!(disconnectedAt > 0)) return disconnectReason
  return `${disconnectReason} · ${formatMoment(disconnectedAt)}`
}
