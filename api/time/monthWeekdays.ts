const weeks = ['first', 'second', 'third', 'fourth', 'last']
const weekdays = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']

/**
 * Texts such as "on the last Friday", by week and weekday. They can't be composed, since most languages inflect the
 * words.
 */
export const monthWeekdays = weeks.map(week => weekdays.map(weekday => `on the ${week} ${weekday}`))
