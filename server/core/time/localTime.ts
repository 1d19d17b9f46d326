export { dateOf, dayOf, readDay, weekdayOf, weekOf, type Day } from '../../../api/days.ts'
export { localTime, momentOf, type LocalTime } from '../../../api/localTime.ts'
