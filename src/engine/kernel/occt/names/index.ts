// Promises that a face keeps its name through all that is done to its body, so that picks find it again.
// Is given the history that the kernel's builders tell.
// Others call `carry` after each call of a builder, and `giveOrigins` for a face that they made by hand.
export * from './carry';
export * from './merged';
export * from './origins';
export * from './same-solid';
