package java.lang;

/** Ends a thread without a word. */
public class ThreadDeath extends Error {}
