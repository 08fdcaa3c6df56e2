/*
 * Draws the search, campaign and date fields for the archived reports, along with the buttons that
 * clear and refresh. It keeps no state: the parent owns the filter, and each change hands it a
 * complete new one. The campaign choices are derived from the reports on every render.
 */
import type { AccountReport } from '#contract/accounts/reports-operations.ts'
import { Button } from '#ui/controls/button.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { SearchField } from '#ui/controls/search-field.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { noReportFilter, type ReportFilter } from './filter-archived-reports.ts'

interface ReportFiltersProps {
  /**
   * The full list, not the filtered one; otherwise choosing one campaign would remove the others
   * from the choices.
   */
  reports: readonly AccountReport[]
  filter: ReportFilter
  onFilter: (filter: ReportFilter) => void
  /**
   * Disables only the refresh button; the filters stay usable during a load.
   */
  isLoading: boolean
  onRefresh: () => void
}

export function ReportFilters({ reports, filter, onFilter, isLoading, onRefresh }: ReportFiltersProps) {
  // Lays the changed fields over the current filter, so setting a date keeps the search text and
  // the campaign.
  const change = (fields: Partial<ReportFilter>) => onFilter({ ...filter, ...fields })
  /** A campaign that was renamed goes by the name that comes last. */
  const campaigns = new Map(reports.map(({ code, campaign }) => [code, campaign]))
  const { field } = inputsFor(filter, change)
  return (
    <div className="ended-filters">
      <FormField label="Find a report">
        <SearchField label="Find archived reports" placeholder="Campaign, session or room code" {...field('search')} />
      </FormField>
      <SelectField
        label="Campaign"
        aria-label="Archived report campaign"
        options={[
          { value: 'all', label: 'All campaigns' },
          ...[...campaigns].map(([code, campaign]) => ({ value: code, label: `${campaign} · ${code}` })),
        ]}
        {...field('campaign')}
      />
      <TextField label="From date" type="date" aria-label="Reports from date" {...field('after')} />
      <TextField label="Through date" type="date" aria-label="Reports through date" {...field('before')} />
      <div className="ended-filter-acts">
        <Button variant="ghost" onClick={() => onFilter(noReportFilter)}>
          Clear report filters
        </Button>
        <Button variant="ghost" disabled={isLoading} onClick={onRefresh}>
          Refresh archived reports
        </Button>
      </div>
    </div>
  )
}
