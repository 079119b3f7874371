// The link vector: one array through which machine and compiler hand each other their routines.
