/**
 * Exports nothing; the empty export makes it a module with its own scope.
 */
export {};
