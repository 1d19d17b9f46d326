import { ajax } from '@/core/requests/ajax.ts'
import { RequestError } from '@/core/requests/request.ts'
import { user } from '@/core/session/user.ts'
import { includesId, sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { isEmpty, type AnyValues } from '@/ui/forms/formFields.ts'
import { sentFields } from '@/ui/forms/genericFields.ts'
import type { Id } from '@api/common.ts'
import type { GenericField } from '@api/fields.ts'
import type { ApiAction, ApiActionResult, DoActionAnswer, DoActionRequest, RunJobAnswer } from '@api/posts/handovers.ts'
import { onScopeDispose, watch } from 'vue'
import type { HandoverResource } from './handoverResource.ts'

export const isPending = ({ job }: ApiActionResult) => job.status === 'pending'

/** Converts the fields of an action for a form. Only plain texts have a `key`. */
export const formFieldsOf = ({ fields = [] }: ApiAction): (GenericField & { key?: string })[] =>
  fields.map(field => {
    if ('name' in field) return field
    return { ...field, type: 'text', name: field.field, key: field.field, label: field.label ?? '' }
  })

/**
 * Converts form values to the fields of a partner's action: plain texts by their key, other fields with name and
 * settings.
 */
export function fieldValues(action: ApiAction, values: AnyValues): DoActionRequest['fields'] {
  const formFields = formFieldsOf(action)
  if (!formFields.length) return []
  const result: Record<string, unknown> = {}
  for (const { key, name } of formFields) {
    if (key && !isEmpty(values[name])) result[name] = values[name]
  }
  const otherFields = formFields.filter(({ key }) => !key)
  for (const field of sentFields(otherFields, values)) result[field.name] = field
  return result
}

/** Whether the request may have arrived although there was no response. */
const isLost = (failure: unknown) => failure instanceof RequestError && [0, 502, 504].includes(failure.status)

/** A request without a response, and the partner's jobs that existed before it. */
interface LostRequest {
  requestText: string
  knownJobIDs: Id[]
}

/**
 * Runs actions in the partner system from which a handover came. If a response gets lost, sending the same action again
 * doesn't repeat it.
 */
export function usePartnerActions({ entry, reload }: HandoverResource) {
  const results = () => entry.value?.actionResults ?? []
  const jobIDs = () => results().map(({ job }) => job.ID)
  let lastLostRequest: LostRequest | undefined

  async function send(action: ApiAction, values: AnyValues, lastJobID: Id) {
    const request: DoActionRequest = {
      itemType: 'handover',
      itemID: entry.value!.ID,
      actionType: action.action,
      fields: fieldValues(action, values),
    }
    const requestText = JSON.stringify(request)
    const sameLostRequest = lastLostRequest?.requestText === requestText ? lastLostRequest : undefined
    if (sameLostRequest) {
      await reload(true)
      if (hasArrived(sameLostRequest, action, results())) {
        lastLostRequest = undefined
        return
      }
    }

    const knownJobIDs = sameLostRequest?.knownJobIDs ?? jobIDs()
    try {
      const response = await ajax('api/doAction').change<DoActionAnswer>({ ...request, lastJobID })
      if (!response.jobID) throw lang.t('The partner did not accept this.', 'api')
      lastLostRequest = undefined
    } catch (failure) {
      lastLostRequest = isLost(failure) ? { requestText, knownJobIDs } : undefined
      // Reload the handover: the action may have failed because another user was faster.
      if (!lastLostRequest) void reload(true)
      throw failure
    }
    await reload(true)
  }

  /**
   * Prepares an action: remembers the latest job that the user can see now, and returns a function that sends the
   * action.
   */
  return (action: ApiAction) => {
    const lastJobID = Math.max(0, ...jobIDs().map(Number))
    return (values: AnyValues = {}) => send(action, values, lastJobID)
  }
}

/** Whether the action of a lost request has arrived: the user then has a new job with the same label. */
function hasArrived({ knownJobIDs }: LostRequest, { label }: ApiAction, results: ApiActionResult[]): boolean {
  const newResults = results.filter(({ job }) => !includesId(knownJobIDs, job.ID))
  return newResults.some(result => result.label === label && sameId(result.createrID, user.get()?.ID))
}

/** Delay before running a job again that is still pending, or whose partner couldn't be reached. */
const retryDelayMs = 10_000

/** Runs the partner's pending jobs, and reloads the handover when all of them have ended. */
export function usePartnerJobs({ entry, isFresh, reload }: HandoverResource) {
  const runningJobIDs = new Set<string>()
  let hasLeft = false
  onScopeDispose(() => (hasLeft = true))

  /** Runs a job until it has ended, with a delay between the attempts. */
  async function run(jobID: string) {
    const hasEnded = await runOnce(jobID)
    if (hasLeft) return
    if (!hasEnded) {
      setTimeout(() => {
        if (!hasLeft) void run(jobID)
      }, retryDelayMs)
      return
    }
    runningJobIDs.delete(jobID)
    if (!runningJobIDs.size) void reload(true)
  }

  watch(
    [isFresh, entry],
    () => {
      // Only use a fresh response, since the cached status of a job is often out of date.
      if (!isFresh.value) return
      const pendingResults = (entry.value?.actionResults ?? []).filter(isPending)
      for (const { job } of pendingResults) {
        const jobID = String(job.ID)
        if (runningJobIDs.has(jobID)) continue
        runningJobIDs.add(jobID)
        void run(jobID)
      }
    },
    { immediate: true },
  )
}

/** Lets the partner work on a job, and returns whether there is nothing left to do. */
async function runOnce(jobID: string): Promise<boolean> {
  try {
    const { status } = await ajax('api/runJob', { quiet: true }).post<RunJobAnswer>({ jobID })
    return status !== 'pending'
  } catch (failure) {
    // The user no longer has access to the handover, so stop here. The next reload will show that.
    return failure instanceof RequestError && failure.status === 403
  }
}
