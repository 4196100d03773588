/** Where people can put the app so that the browser keeps its data. */
export type SafePlace = 'homeScreen' | 'dock';
