const weeks = ['first', 'second', 'third', 'fourth', 'last']
const weekdays = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']

/** The texts for each day of each week: in most languages the weekday bends the words around it, or is bent by them. */
export const monthWeekdays = weeks.map(week => weekdays.map(weekday => `on the ${week} ${weekday}`))
