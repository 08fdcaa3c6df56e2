/*
 * Compares the browser with the Android app in a table built from a fixed list of rows. The
 * downloads page shows it only when an Android app is published, since there is nothing to weigh
 * otherwise.
 */
import { SmallCaps } from '../site-marks.tsx'

/**
 * Each row holds the capability, then the browser, then Android, and is unpacked by position, so
 * the order has to match the column headings. The const assertion keeps the rows as triples
 * instead of loose arrays. The capability is also the React key and has to be unique. A new row
 * changes the number of rows that the page's test counts, now seven and the heading.
 */
const platformComparisonRows = [
  ['Getting started', 'Open the website', 'Install the signed APK'],
  ['Updates', 'Latest published web release', 'Install each published APK update'],
  [
    'Campaign play',
    'Live, Turn-based and owned DM local play',
    'Same supported play modes; shared sessions require internet',
  ],
  ['Files and sharing', 'Browser downloads and supported share controls', 'Native file saving and Android share sheet'],
  ['Device integration', 'Browser navigation and storage', 'Bundled client, Android back-button and network handling'],
  ['Home screen', '—', 'Field monitor and 4×1 companion widgets'],
  [
    'Notifications',
    'In-app alerts; browser notifications where supported and permitted',
    'In-app alerts; native push is not included',
  ],
] as const

/** What each platform has that the other one lacks. */
export function PlatformComparison() {
  // On a narrow screen the table slides inside its own region, which takes the focus so that arrow
  // keys can move it and is named by the heading through its id. The hint about sliding is for the
  // eye alone and hidden from screen readers.
  return (
    <div className="notice">
      <div className="notice-head">
        <SmallCaps ornament>Weigh your options</SmallCaps>
        <h2 id="platform-comparison">Browser or Android?</h2>
        <p className="site-lead">
          Choose the version that fits your table. Android provides native device conveniences; campaign rules and
          server permissions stay shared.
        </p>
      </div>
      <p className="downloads-slide-hint small hint" aria-hidden>
        Scroll the table sideways to compare <span className="arrow">→</span>
      </p>
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- without a pointer, only arrow keys slide it */}
      <div className="downloads-comparison" role="region" tabIndex={0} aria-labelledby="platform-comparison">
        <table>
          <thead>
            <tr>
              <th scope="col">Capability</th>
              <th scope="col">Browser</th>
              <th scope="col">Android app</th>
            </tr>
          </thead>
          <tbody>
            {platformComparisonRows.map(([capability, browser, android]) => (
              <tr key={capability}>
                <th scope="row">{capability}</th>
                <td>{browser}</td>
                <td>{android}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      <p className="small hint">
        Web and Android releases have separate schedules. Features shown on this website may reach the browser before
        the next APK. Keep exported backups outside either application’s storage.
      </p>
    </div>
  )
}
