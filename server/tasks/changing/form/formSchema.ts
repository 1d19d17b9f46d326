import {
  idSchema,
  optionalIdSchema,
  objectSchema,
  scalarSchema,
  stringSchema,
  nullableStringSchema,
} from '../../../core/requests/schemas.ts'
import { maxTextLength } from '../../../entries/richText.ts'

const people = objectSchema(
  {},
  { user: { type: 'array', items: idSchema }, group: { type: 'array', items: idSchema }, all: scalarSchema },
)
/** Unix seconds, usually with an "@" in front. */
export const time = { type: 'string', pattern: '^(@?[0-9]{1,11}([.][0-9]*)?)?$', nullable: true }
/** A duration in minutes, up to 19 years; or "no". */
export const minutes = {
  anyOf: [
    { type: 'integer', minimum: 0, maximum: 9_999_999 },
    { type: 'string', pattern: '^([a-z]*|[0-9]{1,7})$' },
    { type: 'null' },
  ],
}
const flags = { type: 'object', additionalProperties: scalarSchema, nullable: true }

const repeating = {
  repeatType: { enum: ['noRepeat', 'daily', 'weekly', 'monthly', 'monthCount', 'annual', null] },
  rate: scalarSchema,
  dayOfWeek: { type: 'array', items: { type: 'integer', minimum: 1, maximum: 7 }, maxItems: 7 },
  dayInMonth: { type: 'integer', minimum: 1, maximum: 31 },
}

const reminders = objectSchema(
  {},
  { role: objectSchema({}, { CREATER: minutes, RECIPIENTS: minutes, SUBSCRIBER: minutes }) },
)

type Fields = Record<string, object>

/**
 * Returns the schema for the form of a task or an appointment: the common fields, and those that only one of them has,
 * either in one of the common parts or in a part of their own.
 */
export const formBody = (
  specificFields: Record<'editOptions' | 'basicData' | 'stateOptions' | 'timeOptions', Fields>,
  specificParts: Fields = {},
) =>
  objectSchema(
    {
      editOptions: objectSchema(
        { taskID: idSchema },
        {
          dayID: optionalIdSchema,
          editMode: { enum: ['onlyMe', 'future', false, null, ''] },
          newCreaterID: optionalIdSchema,
          ...specificFields.editOptions,
        },
      ),
      basicData: objectSchema(
        { head: stringSchema(10_000), quorlID: idSchema },
        {
          text: nullableStringSchema(maxTextLength),
          ticket: nullableStringSchema(200),
          tags: nullableStringSchema(5000),
          locationID: optionalIdSchema,
          location: nullableStringSchema(1000),
          isPublic: scalarSchema,
          templateID: optionalIdSchema,
          notifyType: nullableStringSchema(50),
          notificationConfig: flags,
          ...specificFields.basicData,
        },
      ),
      stateOptions: objectSchema({}, specificFields.stateOptions),
      timeOptions: objectSchema({}, { ...repeating, start: time, ...specificFields.timeOptions }),
    },
    { editVersion: idSchema, notificationOptions: reminders, recipients: people, observers: people, ...specificParts },
  )
