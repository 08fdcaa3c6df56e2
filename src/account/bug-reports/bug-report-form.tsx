/*
 * Lets somebody write a bug report and send it, with details of the device if they agree. The
 * texts live in a draft, the area and the checkbox in plain state, and send joins them into one
 * request with a request key. On success it shows the reference, discards the draft, settles the
 * key and tells the parent, which can then renew its list. On failure the texts stay for another
 * try.
 */
import { useState } from 'react'
import type { DeviceDetails } from '#contract/accounts/reports-operations.ts'
import { type BugArea, bugAreas } from '#contract/bug-reports.ts'
import { useRequestKey } from '#ledger/use-request-key.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { DeviceDetailList, readDeviceDetails } from './device-details.tsx'

/**
 * The keys also fix the names that the text helper accepts. A text added here has to be taken up
 * in send too, which picks the four by name.
 */
const noTexts = { title: '', description: '', steps: '', expected: '' }
/**
 * Kept apart from the draft, so discarding that after a successful send leaves these alone: the
 * next report starts with the same area and the same tick.
 */
const firstChoices: { area: BugArea; tellsDevice: boolean } = { area: 'general', tellsDevice: false }

export function BugReportForm({ onSent }: { onSent: () => void }) {
  // Given as an initializer, the function runs when the form mounts and not on each render. The
  // preview and the request use this same object, so what is shown is what would be sent.
  const [details] = useState(readDeviceDetails)
  const edit = useDraft({ form: 'bug-report', subject: 'bug report', blank: () => noTexts })
  const { draft: texts } = edit
  const [choices, setChoices] = useState(firstChoices)
  const { isBusy: isSending, fault: error, carryOut } = useAction()
  const [reference, setReference] = useState('')
  const { keyFor, settled } = useRequestKey()

  async function send() {
    // A second send while one is under way would make another request, so it is ignored.
    if (isSending) return
    setReference('')
    const { title, description, steps, expected } = texts
    // Without the tick an empty object goes out, and the report's page then says that no device
    // details were included.
    const diagnostics: DeviceDetails = choices.tellsDevice ? details : {}
    const report = { title, area: choices.area, description, steps, expected, diagnostics }
    await carryOut(async () => {
      // The key is asked for with the whole report, so it follows the content: in the tests two
      // tries of the same report share one key, and ticking the checkbox before the third gives
      // that another.
      const { id } = await accountRequest('reports', { ...report, requestKey: keyFor(report) })
      // From here on the service has answered. A failed request skips these steps, so that the
      // texts are still there and an unchanged report goes out again under its old key.
      setReference(id)
      edit.discard()
      // Ends the key's use: the same words sent once more after this count as a new report and get
      // a new key.
      settled()
      onSent()
    })
  }

  // Ties a field to the draft under its name. A change passes on that one text alone, such as {
  // title: 'Coins vanish' }.
  const text = (name: keyof typeof noTexts) => ({
    value: texts[name],
    onChange: (text: string) => edit.change({ [name]: text }),
  })
  return (
    <div className="grid gap-3">
      <Disclosure summary="Report a bug" className="bugs-form" open={edit.isBroughtBack}>
        <Form onSend={send}>
          <fieldset disabled={isSending} className="account-part-form">
            <p className="small hint col-span-full">
              Do not include passwords, recovery keys or campaign invite links. Up to five reports per 24 hours.
            </p>
            <TextField label="Title" aria-label="Bug title" required maxLength={120} {...text('title')} />
            <SelectField
              label="Area"
              aria-label="Bug area"
              options={bugAreas}
              value={choices.area}
              onChange={(area) => setChoices({ ...choices, area })}
            />
            <div className="col-span-full grid gap-4">
              <LongTextField label="What went wrong?" rows={4} required maxLength={4000} {...text('description')} />
              <LongTextField
                label="Steps to reproduce (optional)"
                aria-label="Steps to reproduce"
                rows={3}
                maxLength={4000}
                {...text('steps')}
              />
              <LongTextField
                label="Expected result (optional)"
                aria-label="Expected result"
                rows={2}
                maxLength={2000}
                {...text('expected')}
              />
              <div>
                <CheckboxRow
                  label="Include device details shown below"
                  checked={choices.tellsDevice}
                  onChange={(tellsDevice) => setChoices({ ...choices, tellsDevice })}
                />
                <Disclosure variant="inline" summary="Preview optional device details">
                  <DeviceDetailList details={details} />
                  <p className="small hint">
                    No campaign content, files, credentials or browsing history are collected.
                  </p>
                </Disclosure>
              </div>
            </div>
            <DraftNotice of={edit} />
            <Button type="submit">{isSending ? 'Submitting…' : 'Submit bug report'}</Button>
          </fieldset>
        </Form>
      </Disclosure>
      <ErrorLine>{error}</ErrorLine>
      <p role="status" className="wrap-anywhere empty:hidden">
        {reference && `Report received. Reference: ${reference}`}
      </p>
    </div>
  )
}
