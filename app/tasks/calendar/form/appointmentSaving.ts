import { ajax } from '@/core/ajax.ts'
import { submitSeries } from '@/entries/repeats/submitSeries.ts'
import type { AppointmentEditAnswer } from '@api/calendar.ts'
import type { TemplateOptions, TemplateRecord } from '@api/templates.ts'
import { repeats } from '../../repeatText.ts'
import type { AppointmentFormState } from './appointmentFormState.ts'
import { toRequest, type SaveContext } from './appointmentRequest.ts'
import { appointmentTiming, undecidedTimes } from './appointmentTimes.ts'

/** Sends what stands in the form: as the appointment itself, as a draft of it, or as what a template holds. */
export function appointmentSaving(state: AppointmentFormState) {
  const { opened, changed, entry, form, quorlID, template, files, filesThere, timezone, know } = state
  const { values } = form

  async function store(
    target: Pick<SaveContext, 'changed' | 'isTemplate' | 'isDraft'>,
  ): Promise<AppointmentEditAnswer> {
    const { isTemplate, isDraft } = target
    const isOwn = Boolean(target.changed) && !isDraft
    // The link is a help, and no reason to lose the rest.
    await files.linkOrigin(opened.subject).catch(failure => console.warn('The origin is not named.', failure))
    const request = toRequest(values, {
      ...target,
      quorlID: quorlID.value,
      wasRepeated: Boolean(entry.value && repeats(entry.value)),
      // A template stands for itself.
      templateID: isTemplate && !isDraft ? undefined : (template.value?.ID ?? entry.value?.templateID),
      ticket: await files.ticketFor(isOwn, filesThere.get(String(target.changed?.taskID))),
      timezone: timezone.value,
    })
    return ajax('calendar2/edit').post<AppointmentEditAnswer>(request, !target.isTemplate)
  }

  /** As a hidden entry, in place of the former one. */
  async function storeContent(role: 'draft' | 'template', former?: Pick<TemplateRecord, 'itemID'>) {
    const hidden = former && { taskID: former.itemID, dayID: 0, editMode: 'onlyMe' as const }
    const isDraft = role === 'draft'
    const { event } = await store({ changed: hidden, isTemplate: true, isDraft })
    know(event)
    const options: TemplateOptions = {
      calendarID: values.calendarID,
      allDay: values.allDay,
      participation: values.participation,
      recipientEdit: values.recipientEdit,
      remindRecipients: values.remindRecipients,
      remindCreater: values.remindCreater,
      remindSubscriber: values.remindSubscriber,
      ...(isDraft ? { tmFields: undecidedTimes(values) } : appointmentTiming(values)),
      ...(isDraft && changed && { isEdit: true, originalPostID: changed }),
    }
    return { itemID: event.taskID, quorlID: event.quorlID, options, content: { ...event, ID: event.taskID } }
  }

  return {
    storeContent,
    /** An appointment that was changed since its draft was kept stays, and this becomes one of its own. */
    save: (isOwn: boolean) =>
      files.whenThere(() => submitSeries(form, () => store({ changed: isOwn ? undefined : changed }))),
  }
}
