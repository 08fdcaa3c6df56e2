import { refuse } from '#model/base/refusal.ts'
import type { libraryOperations } from '#contract/accounts/library-operations.ts'
import type { AccountService } from './account-service.ts'
import { deleteCampaign, exportCampaign } from './copies/own-campaigns.ts'
import type { Answers } from '../answer-operations.ts'

export function libraryAnswers(service: AccountService): Answers<typeof libraryOperations> {
  return {
    'POST campaign': async (input, context) => {
      const { id } = await service.signedIn(context)
      if (input.action === 'export') return exportCampaign(service, id, input.code)
      if (input.action === 'rename') refuse('Not yet.')
      await deleteCampaign(service, id, input)
      return {}
    },
    'POST archive': () => refuse('Not yet.'),
    'POST recovery-records': () => refuse('Not yet.'),
  }
}
