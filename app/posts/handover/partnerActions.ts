import { ajax } from '@/core/requests/ajax.ts'
import { RequestError } from '@/core/requests/request.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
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
  fields.map(field =>
    'name' in field ? field : { ...field, type: 'text', name: field.field, key: field.field, label: field.label ?? '' },
  )

/**
 * Converts form values to the fields of a partner's action: plain texts by their key, other fields with name and
 * settings.
 */
export function fieldValues(action: ApiAction, values: AnyValues): DoActionRequest['fields'] {
  const fields = formFieldsOf(action)
  if (!fields.length) return []
  const plain = fields.filter(({ key, name }) => key && !isEmpty(values[name]))
  const others = fields.filter(({ key }) => !key)
  return {
    ...Object.fromEntries(plain.map(({ name }) => [name, values[name]])),
    ...Object.fromEntries(sentFields(others, values).map(field => [field.name, field])),
  }
}

const isLost = (failure: unknown) => failure instanceof RequestError && [0, 502, 504].includes(failure.status)

/**
 * Runs actions in the partner system from which a handover came. If a response gets lost, sending the same action again
 * doesn't repeat it.
 */
export function usePartnerActions({ entry, reload }: HandoverResource) {
  const jobIDs = () => (entry.value?.actionResults ?? []).map(({ job }) => job.ID)
  /** The last request without a response, and the jobs that existed before it. */
  let lostRequest: { requestText: string; knownJobs: Id[] } | undefined

  const hasArrived = ({ knownJobs }: NonNullable<typeof lostRequest>, { label }: ApiAction) =>
    entry.value?.actionResults?.some(
      one =>
        one.label === label &&
        sameId(one.createrID, user.get()?.ID) &&
        !knownJobs.some(jobID => sameId(jobID, one.job.ID)),
    )

  async function send(action: ApiAction, values: AnyValues, lastJobID: Id) {
    const request: DoActionRequest = {
      itemType: 'handover',
      itemID: entry.value!.ID,
      actionType: action.action,
      fields: fieldValues(action, values),
    }
    const requestText = JSON.stringify(request)
    if (lostRequest?.requestText === requestText) {
      await reload(true)
      if (hasArrived(lostRequest, action)) return void (lostRequest = undefined)
    }
    const knownJobs = lostRequest?.requestText === requestText ? lostRequest.knownJobs : jobIDs()
    try {
      const response = await ajax('api/doAction').change<DoActionAnswer>({ ...request, lastJobID })
      if (!response.jobID) throw lang.t('The partner did not accept this.', 'api')
      lostRequest = undefined
    } catch (failure) {
      lostRequest = isLost(failure) ? { requestText, knownJobs } : undefined
      // Reload the handover: the action may have failed because another user was faster.
      if (!lostRequest) void reload(true)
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

/** Delay before running a job again that is still pending, or whose partner couldn't be reached. */
const retryDelayMs = 10_000

/** Runs the partner's pending jobs, and reloads the handover when all of them have ended. */
export function usePartnerJobs({ entry, isFresh, reload }: HandoverResource) {
  const runningJobs = new Set<string>()
  let hasLeft = false
  onScopeDispose(() => (hasLeft = true))

  async function run(jobID: string) {
    const isOver = await ajax('api/runJob', { quiet: true })
      .post<RunJobAnswer>({ jobID })
      .then(({ status }) => status !== 'pending')
      // The user no longer has access to the handover, so stop here. The next reload will show that.
      .catch(failure => failure instanceof RequestError && failure.status === 403)
    if (hasLeft) return
    if (!isOver) return void setTimeout(() => hasLeft || void run(jobID), retryDelayMs)
    runningJobs.delete(jobID)
    if (!runningJobs.size) void reload(true)
  }

  watch(
    [isFresh, entry],
    () => {
      // Only use a fresh response, since the cached status of a job is often out of date.
      const pending = isFresh.value ? (entry.value?.actionResults ?? []).filter(isPending) : []
      for (const { job } of pending) {
        const jobID = String(job.ID)
        if (!runningJobs.has(jobID)) void run(jobID)
        runningJobs.add(jobID)
      }
    },
    { immediate: true },
  )
}
