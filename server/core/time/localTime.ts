export { dateOf, dayOf, readDay, weekdayOf, type Day } from '../../../api/days.ts'
export { localTime, momentOf, type LocalTime } from '../../../api/localTime.ts'
