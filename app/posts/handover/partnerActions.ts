import { ajax } from '@/core/requests/ajax.ts'
import { FailedReply } from '@/core/requests/reply.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { isEmpty, type AnyValues } from '@/ui/forms/formFields.ts'
import { sentFields } from '@/ui/forms/genericFields.ts'
import type { Id } from '@api/common.ts'
import type { GenericField } from '@api/fields.ts'
import type { ApiAction, ApiActionResult, DoActionAnswer, DoActionRequest, RunJobAnswer } from '@api/posts/handovers.ts'
import { onScopeDispose, watch } from 'vue'
import type { HandoverReading } from './handoverReading.ts'

export const isPending = ({ job }: ApiActionResult) => job.status === 'pending'

/** Fields as forms draw them: those with a name of their own, and plain texts. */
export const formFieldsOf = ({ fields = [] }: ApiAction): (GenericField & { key?: string })[] =>
  fields.map(field =>
    'name' in field ? field : { ...field, type: 'text', name: field.field, key: field.field, label: field.label ?? '' },
  )

/** What was filled in, as it travels: a plain text by itself, any other with its name and settings. */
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

const isLost = (failure: unknown) => failure instanceof FailedReply && [0, 502, 504].includes(failure.status)

/** Asks the partner of a handover to do something. The answer may get lost, but the partner does it once. */
export function usePartner({ entry, reload }: HandoverReading) {
  const jobIDs = () => (entry.value?.actionResults ?? []).map(({ job }) => job.ID)
  /** What was sent without an answer, and what the partner had done before. */
  let lost: { wish: string; known: Id[] } | undefined

  const hasArrived = ({ known }: NonNullable<typeof lost>, { label }: ApiAction) =>
    entry.value?.actionResults?.some(
      one =>
        one.label === label && sameId(one.createrID, user.get()?.ID) && !known.some(jobID => sameId(jobID, one.job.ID)),
    )

  async function order(action: ApiAction, values: AnyValues, lastJobID: Id) {
    const request: DoActionRequest = {
      itemType: 'handover',
      itemID: entry.value!.ID,
      actionType: action.action,
      fields: fieldValues(action, values),
    }
    const wish = JSON.stringify(request)
    if (lost?.wish === wish) {
      await reload(true)
      if (hasArrived(lost, action)) return void (lost = undefined)
    }
    const known = lost?.wish === wish ? lost.known : jobIDs()
    try {
      const answer = await ajax('api/doAction').change<DoActionAnswer>({ ...request, lastJobID })
      if (!answer.jobID) throw lang.t('The partner did not accept this.', 'api')
      lost = undefined
    } catch (failure) {
      lost = isLost(failure) ? { wish, known } : undefined
      // Somebody else may have been quicker.
      if (!lost) void reload(true)
      throw failure
    }
    await reload(true)
  }

  /** Begins with what she sees now; the function that this gives sends it. */
  return (action: ApiAction) => {
    const lastJobID = Math.max(0, ...jobIDs().map(Number))
    return (values: AnyValues = {}) => order(action, values, lastJobID)
  }
}

/** In milliseconds: a partner that takes its time, or can't be reached, is asked for again. */
const pause = 10_000

/** Has the partner's jobs run, and reads the handover again when all of them are over. */
export function useJobs({ entry, isFresh, reload }: HandoverReading) {
  const underWay = new Set<string>()
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  async function run(jobID: string) {
    const isOver = await ajax('api/runJob', { quiet: true })
      .post<RunJobAnswer>({ jobID })
      .then(({ status }) => status !== 'pending')
      // Whoever may no longer read the handover sees it with the next reading.
      .catch(failure => failure instanceof FailedReply && failure.status === 403)
    if (isLeft) return
    if (!isOver) return void setTimeout(() => isLeft || void run(jobID), pause)
    underWay.delete(jobID)
    if (!underWay.size) void reload(true)
  }

  watch(
    [isFresh, entry],
    () => {
      // What the device remembers of a job is often out of date.
      const pending = isFresh.value ? (entry.value?.actionResults ?? []).filter(isPending) : []
      for (const { job } of pending) {
        const jobID = String(job.ID)
        if (!underWay.has(jobID)) void run(jobID)
        underWay.add(jobID)
      }
    },
    { immediate: true },
  )
}
