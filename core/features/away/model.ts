/** After so many minutes without activity people are moved to the AFK channel; 0 means never. */
export const minuteChoices = [0, 1, 5, 15, 30, 60]
