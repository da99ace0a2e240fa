// Empty on purpose: the program sends what is to run here (see ../helper.ts).
