import { useLocation, useNavigate } from '@tanstack/react-router'
import { useEffect, useState } from 'react'
import { appVersion } from '#contract/app-version.ts'
import { useLedgerState, useSeat } from '#ledger/use-ledger.ts'
import { isPhoneApp } from '#platform/phone-bridge.ts'
import { useMediaQuery } from '#platform/use-media-query.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import { Group, Ways } from './management/management-group.tsx'
import { dmGroups, type GroupId, playerGroups, type Way } from './management/management-groups.tsx'
import { dmContents, playerContents } from './settings-contents.tsx'
import './settings.css'

/** The groups of what can be addressed inside them. */
const groupOf: Readonly<Record<string, GroupId>> = {
  'delete-campaign': 'campaign',
  password: 'players',
  'migration-readiness': 'backups',
  'test-mode': 'help',
}

/** Those that show the open campaign. */
const ofCampaign: readonly GroupId[] = ['campaign', 'players', 'backups']

/** Browsers keep the application for later while it is used. That takes a while, and whoever leaves soon can't know. */
function OfflineReadiness() {
  const worker = navigator.serviceWorker as ServiceWorkerContainer | undefined
  const [isReady, setReady] = useState(Boolean(worker?.controller))
  useEffect(() => void worker?.ready.then(() => setReady(true)), [worker])
  if (!worker || isPhoneApp()) return null
  return (
    <p role="status" className="mb-4 small hint">
      {isReady
        ? 'Opens on this device without a connection, too.'
        : 'Getting ready to open without a connection. Leave it open until this line says so.'}
    </p>
  )
}

/** What this device and the open campaign can be told about how to behave, in the groups of the settings dialog. */
export function SettingsScreen() {
  const isDm = useSeat().role === 'dm'
  const { ready, fault } = useLedgerState()
  const keepFocus = useKeptFocus(!ready)
  const address = useLocation({ select: ({ hash }) => hash })
  const navigate = useNavigate()
  const isWide = useMediaQuery('(width >= 64rem)')
  const groups = isDm ? dmGroups : playerGroups
  const contents = isDm ? dmContents : playerContents
  // Where the campaign can't be read, its backups are the way out.
  const isTorn = fault !== undefined
  const usual = isDm || isTorn ? 'backups' : 'gameplay'
  // Beside the names one group is always open.
  const staysOpen = isWide || isTorn
  const asked = groupOf[address] ?? address
  const openId = groups.find(({ id }) => id === asked)?.id ?? (staysOpen ? usual : undefined)
  const fold = (id: GroupId) =>
    void navigate({
      to: '.',
      search: true,
      hash: id === openId && !staysOpen ? '' : id,
      replace: true,
      ignoreBlocker: true,
      resetScroll: false,
      hashScrollIntoView: false,
    })
  return (
    <AppShell>
      <FeatureHeader
        title="Settings"
        subtitle={
          isDm
            ? 'Manage roll mode, backups, economy settings, and appearance.'
            : 'Manage sound, roll mode, device backups and diagnostics.'
        }
      >
        {isDm && <p className="small hint">Version {appVersion}</p>}
      </FeatureHeader>
      <div className="content">
        <OfflineReadiness />
        <ErrorLine>{fault}</ErrorLine>
        {/* Another campaign that opens takes the groups that show it off the page for a moment. */}
        <div className="settings" onFocus={({ target }) => keepFocus(target)}>
          {groups.map((group) => {
            const { id, name, hint, ways } = group
            const Content = contents[id] ?? group.Content
            return (
              <Group
                key={id}
                heading="h2"
                group={group}
                hint={hint}
                anchorId={id}
                isOpen={id === openId}
                onFold={() => fold(id)}
              >
                <p className="heading settings-title" aria-hidden>
                  {name}
                </p>
                {ready || isTorn || !ofCampaign.includes(id) ? (
                  <>
                    {Content && <Content />}
                    <Ways ways={ways.flatMap(fromHere)} />
                  </>
                ) : (
                  <p role="status">Loading…</p>
                )}
              </Group>
            )
          })}
        </div>
      </div>
    </AppShell>
  )
}

const longTexts: Readonly<Record<string, string>> = {
  'Local, live & turn-based play': 'Multiplayer — rooms, players & notifications',
  'What players can see': 'What players can see — visibility settings & preview',
}

/** The dialog's way on, unless it led right here. */
function fromHere([text, to]: Way): Way[] {
  if (typeof to === 'string' && to.startsWith('/settings')) return []
  return [[longTexts[text] ?? text, to]]
}
