/** After how many minutes people are moved who went away from their computer; without any nobody is. */
export const minuteChoices = [0, 1, 5, 15, 30, 60]
