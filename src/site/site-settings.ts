/** The Android app that can be downloaded: it may be older than what runs here. */
export interface AndroidRelease {
  version: string
  versionCode: number
  /** As people read it: "November 10, 2026". */
  date: string
  filename: string
  sha256: string
  apkUrl: string
  releaseUrl: string
  /** All releases. */
  historyUrl: string
  checksumUrl: string
}

export interface SiteSettings {
  /** Where people write to. */
  supportAddress?: string
  /** The sources' page on GitHub. */
  sourceRepository?: string
  /** The product's page on Instagram. */
  socialPage?: string
  androidRelease?: AndroidRelease
  /** Where the Android release before it lies on Google Drive. */
  earlierAndroidRelease?: string
  /** Signs the maker's note. */
  makerName?: string
}

/** Written by the build (`tools/site-settings.ts`), which knows the owner's settings. */
declare const __SITE_SETTINGS__: SiteSettings

/** What isn't set has no link and isn't mentioned. */
export const { supportAddress, sourceRepository, socialPage, androidRelease, earlierAndroidRelease, makerName } =
  __SITE_SETTINGS__
