import { useEffect, useState } from 'react'
import { type TestSetup, testSetupFields } from '#model/rules/party/test-setup.ts'
import { useLedgerState } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { anybodysKey, keepValue, parseValue, readValue } from '#platform/device-values.ts'
import { verifiedAccountRequest } from '#rooms/account-service/account-request.ts'
import { loadRoomTools } from '#rooms/resume-room.ts'
import { useAction } from '#shell/use-action.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'

const fields = Object.entries(testSetupFields) as [keyof TestSetup, (typeof testSetupFields)[keyof TestSetup]][]

const initial: TestSetup = {
  characters: testSetupFields.characters.initial,
  gold: testSetupFields.gold.initial,
  hp: testSetupFields.hp.initial,
}

/** What the Test campaign began with: the page loads anew with it. */
const startedKey = anybodysKey('coinreckon.test-setup')

/** Lets the site's owner try things out in a campaign of their own. Nobody else hears that there is one. */
export function TestModeSettings({
  inMenu = false,
}: {
  /** Addresses lead to the one on the settings page. */ inMenu?: boolean
}) {
  const isOwner = useIsOwner()
  const { ready } = useLedgerState()
  const { joined, lastSync, testMode } = useRoomState()
  const { isBusy, report } = useAction()
  const [setup, setSetup] = useState(initial)
  if (!isOwner) return null
  const shown = testMode ? { ...setup, ...(parseValue(readValue(startedKey)) as Partial<TestSetup>) } : setup

  const change = (isOn: boolean) =>
    report(async () => {
      if (isOn) keepValue(startedKey, JSON.stringify(setup))
      const { startTestMode, leaveTestMode } = await loadRoomTools()
      await (isOn ? startTestMode(setup) : leaveTestMode())
    }, 'Could not change Test mode')
  return (
    <FoldSection
      title="Test mode"
      hint="Owner-only sandbox. Excluded from public and owner gameplay analytics."
      // Brought into view any earlier, it would be pushed out again by the settings above it.
      anchorId={ready && !inMenu ? 'test-mode' : undefined}
    >
      <div className="grid gap-4">
        <CheckboxRow
          label="Enable Test mode"
          checked={testMode}
          // Before the room has answered, a press would begin another test in place of ending this one.
          disabled={isBusy || (joined && lastSync === 0)}
          onChange={(isOn) => void change(isOn)}
        />
        <div className="grid grid-cols-[repeat(auto-fit,minmax(6rem,1fr))] gap-3">
          {fields.map(([name, { label, min, max }]) => (
            <NumberField
              key={name}
              label={label}
              value={shown[name]}
              min={min}
              max={max}
              disabled={testMode || isBusy}
              onChange={(value) => setSetup((known) => ({ ...known, [name]: value }))}
            />
          ))}
        </div>
        <p className="small hint">
          Creates a separate Test campaign. Reset restores this configuration and clears its logs, notes, encounters and
          transactions.
        </p>
      </div>
    </FoldSection>
  )
}

function useIsOwner(): boolean {
  const [isOwner, setOwner] = useState(false)
  useEffect(() => {
    const request = new AbortController()
    verifiedAccountRequest('library?brief=1', undefined, request.signal).then(
      ({ user }) => setOwner(user.role === 'owner'),
      () => undefined,
    )
    return () => request.abort()
  }, [])
  return isOwner
}
