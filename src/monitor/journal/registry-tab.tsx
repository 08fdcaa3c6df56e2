/*
 * Lists the registered logs and holds the forms for the schedule, for new logs and for entries
 * recorded by hand. Logs and settings are read from `journal.kept`. After saving settings or
 * registering a log, the form puts the service's answer back with `journal.keep`, and that is how
 * the list and the other forms learn of it. Recording an entry changes neither, so it only tells
 * that it was done.
 */
import { useRef, useState } from 'react'
import type { MonitorLog, MonitorSettings } from '#contract/accounts/monitor-journal.ts'
import { randomId } from '#contract/cryptography.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { JournalForm, MinutesInput, minutesIn } from './journal-form.tsx'
import { LogLine } from './log-line.tsx'
import { type Journal, readLogs } from './use-journal.ts'

interface FormProps {
  journal: Journal
}

export function RegistryTab({ journal }: FormProps) {
  const { logs, settings } = journal.kept
  // The id of the one log whose retirement is being confirmed. A single id for the whole list
  // means that opening a second confirmation closes the first.
  const [retiring, setRetiring] = useState<string>()
  return (
    <section id="monitor-registry" className="monitor-tab" aria-labelledby="monitor-registry-title">
      <h3 id="monitor-registry-title" className="subheading">
        Log registry &amp; schedule
      </h3>
      <p className="hint">
        Every future log explicitly requested or designated for Coinreckoner must automatically become part of the daily
        report. Register it before its first entry; an unavailable registered source remains a coverage gap.
      </p>
      <div>
        {logs.map((log) => (
          <LogLine
            key={log.id}
            journal={journal}
            log={log}
            isRetiring={retiring === log.id}
            onRetiring={(isRetiring) => setRetiring(isRetiring ? log.id : undefined)}
          />
        ))}
      </div>
      {settings && (
        <SettingsForm key={`${settings.timezone} ${settings.reportTime}`} journal={journal} settings={settings} />
      )}
      <Disclosure variant="inline" summary="Register an external or future log">
        <RegisterForm journal={journal} />
      </Disclosure>
      <Disclosure variant="inline" summary="Record an external log entry or coverage check">
        <EntryForm journal={journal} logs={logs} />
      </Disclosure>
      <p className="small hint">
        No automatic history deletion. Export pages and reports for archival. Integration credentials remain
        server-only; use the documented Cloudflare analytics reconnection procedure.
      </p>
    </section>
  )
}

/**
 * Each name is both a form field and a key of the settings, and `as const` keeps them exact enough
 * to index with. The values are milliseconds but are edited as minutes: 1,800,000 shows as 30.
 */
const thresholds = [
  ['heartbeatMs', 'Heartbeat threshold (minutes)'],
  ['progressMs', 'Progress threshold (minutes)'],
  ['deviceFreshMs', 'Device freshness threshold (minutes)'],
] as const

/**
 * The fields read their start values only when they are mounted. The parent's key, made of
 * timezone and report time, therefore mounts a new form when either of them changes.
 */
function SettingsForm({ journal, settings }: FormProps & { settings: MonitorSettings }) {
  async function saveMonitorSettings(field: (name: string) => string) {
    const saved = await accountRequest('owner/monitor/settings', {
      timezone: field('timezone'),
      reportTime: field('reportTime'),
      heartbeatMs: minutesIn(field('heartbeatMs')),
      progressMs: minutesIn(field('progressMs')),
      deviceFreshMs: minutesIn(field('deviceFreshMs')),
    })
    // Keeps what the service answered, not what was typed.
    journal.keep({ settings: saved })
    journal.tell('Schedule and thresholds saved. Backend collection remains every 30 minutes.')
    // The snapshot carries the settings too, so it is read anew.
    journal.refresh()
  }
  return (
    <JournalForm
      journal={journal}
      subject="monitoring settings"
      submitLabel="Save monitoring settings"
      onSend={saveMonitorSettings}
    >
      <TextField label="Report timezone" name="timezone" required maxLength={100} defaultValue={settings.timezone} />
      <TextField label="Daily report time" name="reportTime" type="time" required defaultValue={settings.reportTime} />
      {thresholds.map(([name, label]) => (
        <FormField key={name} label={label}>
          <MinutesInput name={name} required min={1} start={`${settings[name] / 60_000}`} />
        </FormField>
      ))}
    </JournalForm>
  )
}

function RegisterForm({ journal }: FormProps) {
  // If the service refuses the log, what it throws skips the rest, so no success is told.
  async function registerMonitorLog(field: (name: string) => string) {
    // Any mode but `event` is sent as `external`, which narrows the field's text to the two
    // allowed values. The interval is typed in minutes and sent in milliseconds.
    await accountRequest('owner/monitor/registry', {
      id: field('id'),
      name: field('name'),
      description: field('description'),
      mode: field('mode') === 'event' ? 'event' : 'external',
      expectedMs: minutesIn(field('expected')),
    })
    // Read again after registering, so the new log appears in the list above and among the choices
    // of the entry form.
    journal.keep(await readLogs())
    journal.tell('Log registered. It now appears in daily coverage, including when data is missing.')
  }
  return (
    <JournalForm journal={journal} subject="new monitoring log" submitLabel="Register log" onSend={registerMonitorLog}>
      <TextField
        label="Stable log ID"
        name="id"
        required
        maxLength={100}
        pattern="[a-z][a-z0-9\-]*"
        title="A lower-case letter, followed by lower-case letters, digits and hyphens"
      />
      <TextField label="Name" name="name" required maxLength={160} />
      <LongTextField label="Purpose and source" name="description" required maxLength={1000} />
      <SelectField
        label="Collection mode"
        name="mode"
        options={{ external: 'External scheduled source', event: 'Explicit events' }}
      />
      <FormField label="Expected interval (minutes; 0 for events)">
        <MinutesInput name="expected" required start="30" />
      </FormField>
    </JournalForm>
  )
}

/**
 * Records an entry or a coverage check for a registered log. Retired logs can still be chosen and
 * are marked as such.
 */
function EntryForm({ journal, logs }: FormProps & { logs: readonly MonitorLog[] }) {
  // Passed as a function, so an id is made once at mounting and not at every render. It is only a
  // proposal: the field can be edited.
  const [givenId, giveId] = useState(randomId)
  // The last entry the service accepted. Nothing on screen depends on it, so a ref will do.
  const recorded = useRef({ id: '', content: '' })
  async function recordMonitorEntry(field: (name: string) => string) {
    // The observation time has no zone in it and is read as local time of the browser. A ticked
    // checkbox without a value of its own is submitted as "on".
    const entry = {
      source: field('source'),
      summary: field('summary'),
      observedAt: new Date(field('observedAt')).getTime(),
      coverage: field('coverage') === 'on',
      outcome: 'observed',
    } as const
    // Holds everything but the id, with its keys in a fixed order, so equal entries give equal
    // text.
    const content = JSON.stringify(entry)
    // Sent again, the same entry counts once; another one needs an id of its own.
    const isNext = field('id') === recorded.current.id && content !== recorded.current.content
    // Say "Wrong no more" was recorded under id A. Sent again unchanged, it keeps A; with " at
    // all" added, it gets a new id. An id typed by hand differs from A and is sent as it is.
    const id = isNext ? randomId() : field('id')
    // The id is also the field's key, so a new one mounts the field again and shows it. This
    // happens before sending: if the request fails, the next attempt finds the new id in the field
    // and keeps it.
    if (isNext) giveId(id)
    await accountRequest('owner/monitor/entry', { id, ...entry })
    // Reached only when the service has accepted the entry, so a refused one can be corrected
    // under the same id.
    recorded.current = { id, content }
    journal.tell(
      'Entry recorded. It will be included in the corresponding calendar-day report; older reports are automatically refreshed when late evidence arrives.',
    )
  }
  return (
    <JournalForm
      journal={journal}
      subject="monitoring entry"
      submitLabel="Record log entry"
      onSend={recordMonitorEntry}
    >
      <SelectField
        label="Registered log"
        name="source"
        required
        options={logs.map(({ id, name, retired }) => ({ value: id, label: `${name}${retired ? ' (retired)' : ''}` }))}
      />
      <TextField label="Persistent entry ID" key={givenId} name="id" required maxLength={150} defaultValue={givenId} />
      <TextField label="Actual observation time" name="observedAt" type="datetime-local" required />
      <LongTextField label="Plain-English explanation" name="summary" required maxLength={4000} />
      <label className="checkbox-row">
        <input type="checkbox" name="coverage" className="checkbox-box" />
        <span className="checkbox-text">This explicitly attests that the source was checked</span>
      </label>
    </JournalForm>
  )
}
