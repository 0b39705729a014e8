export const mostPages = 200; // of one print
