/** Receives the lines that explain a computation. */
export type Trace = (line: string) => void;
