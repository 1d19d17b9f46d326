import { id, idOrNothing, record, single, text, textOrNull } from '../../core/requests/schemas.ts'
import { longestText } from '../../entries/richText.ts'

const people = record({}, { user: { type: 'array', items: id }, group: { type: 'array', items: id }, all: single })
/** Unix seconds, usually with an "@" in front. */
export const time = { type: 'string', pattern: '^(@?[0-9]{1,11}([.][0-9]*)?)?$', nullable: true }
/** Up to 19 years, or "no". */
export const minutes = {
  anyOf: [
    { type: 'integer', minimum: 0, maximum: 9_999_999 },
    { type: 'string', pattern: '^([a-z]*|[0-9]{1,7})$' },
    { type: 'null' },
  ],
}
const flags = { type: 'object', additionalProperties: single, nullable: true }

const repeating = {
  repeatType: { enum: ['noRepeat', 'daily', 'weekly', 'monthly', 'monthCount', 'annual', null] },
  rate: single,
  dayOfWeek: { type: 'array', items: { type: 'integer', minimum: 1, maximum: 7 }, maxItems: 7 },
  dayInMonth: { type: 'integer', minimum: 1, maximum: 31 },
}

const reminders = record({}, { role: record({}, { CREATER: minutes, RECIPIENTS: minutes, SUBSCRIBER: minutes }) })

type Fields = Record<string, object>

/**
 * Returns the schema for the form of a task or an appointment: the common fields, and those that only one of them has.
 */
export const formBody = (
  own: Record<'editOptions' | 'basicData' | 'stateOptions' | 'timeOptions', Fields>,
  more: Fields = {},
) =>
  record(
    {
      editOptions: record(
        { taskID: id },
        {
          dayID: idOrNothing,
          editMode: { enum: ['onlyMe', 'future', false, null, ''] },
          newCreaterID: idOrNothing,
          ...own.editOptions,
        },
      ),
      basicData: record(
        { head: text(10_000), quorlID: id },
        {
          text: textOrNull(longestText),
          ticket: textOrNull(200),
          tags: textOrNull(5000),
          locationID: idOrNothing,
          location: textOrNull(1000),
          isPublic: single,
          templateID: idOrNothing,
          notifyType: textOrNull(50),
          notificationConfig: flags,
          ...own.basicData,
        },
      ),
      stateOptions: record({}, own.stateOptions),
      timeOptions: record({}, { ...repeating, start: time, ...own.timeOptions }),
    },
    { editVersion: id, notificationOptions: reminders, recipients: people, observers: people, ...more },
  )
