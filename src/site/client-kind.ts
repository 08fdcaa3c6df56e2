type ClientKind = 'android-native' | 'native' | 'browser'

export function clientKind(isNative: boolean, platform: string): ClientKind {
  if (!isNative) return 'browser'
  return platform === 'android' ? 'android-native' : 'native'
}

interface RunningClient {
  isNative: boolean
  platform: string
  /** What the phone says is installed. */
  installedVersion?: string
  /** What this build says of itself. */
  declaredVersion: string
}

const labels: Record<ClientKind, string> = {
  'android-native': 'Android app',
  native: 'Native app',
  browser: 'Browser',
}

/** What the page runs in, and which version that is. */
export function describeClient({ isNative, platform, installedVersion, declaredVersion }: RunningClient) {
  const kind = clientKind(isNative, platform)
  const installed = isNative ? installedVersion?.trim() : undefined
  return {
    kind,
    label: labels[kind],
    version: installed || declaredVersion,
    versionLabel: installed ? 'Installed app version' : 'Client release label',
  }
}
