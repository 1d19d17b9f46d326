import { Refusal } from '../../core/refusal.ts'
import { id, record, single } from '../../core/schemas.ts'

export const people = record(
  {},
  { user: { type: 'array', items: id }, group: { type: 'array', items: id }, all: single },
)
/** "@" and unix seconds. */
export const time = { type: 'string', pattern: '^(@?[0-9]{1,11}([.][0-9]*)?)?$', nullable: true }
/** Up to some twenty years, or "no". */
export const minutes = {
  anyOf: [
    { type: 'integer', minimum: 0, maximum: 9_999_999 },
    { type: 'string', pattern: '^([a-z]*|[0-9]{1,7})$' },
    { type: 'null' },
  ],
}
export const flags = { type: 'object', additionalProperties: single, nullable: true }

export const repeating = {
  repeatType: { enum: ['noRepeat', 'daily', 'weekly', 'monthly', 'monthCount', 'annual', null] },
  rate: single,
  dayOfWeek: { type: 'array', items: { type: 'integer', minimum: 1, maximum: 7 }, maxItems: 7 },
  dayInMonth: { type: 'integer', minimum: 1, maximum: 31 },
}

export const reminders = record(
  {},
  { role: record({}, { CREATER: minutes, RECIPIENTS: minutes, SUBSCRIBER: minutes }) },
)

/** The words under which a form reacts to a refusal. */
export const refuse = (error: string, more: object = {}) => new Refusal(400, error, { errors: [error], ...more })
